import { initialSchema } from './01-initial-schema';
import { groupMembersCache } from './02-group-members-cache';
import { audioTranslation } from './03-audio-translation';
import { messageEditing } from './04-message-editing';
import { translatedAudioDuration } from './05-translated-audio-duration';
import { userProfiles } from './06-user-profiles';
import { audioTranscription } from './07-audio-transcription';
import { displayOptions } from './08-display-options';
import { readBy } from './09-read-by';
import { deletedConversations } from './10-deleted-conversations';
import { meetings } from './11-meetings';
import { meetingsTranslationControl } from './12-meetings-translation-control';
import { sendStatus } from './13-send-status';
import { forwarded } from './14-forwarded';
import { pendingIndex } from './15-pending-index';
import { ghostMeetingConversations } from './16-ghost-meeting-conversations';
import { deletionWatermark } from './17-deletion-watermark';
import { meetingRecordings } from './18-meeting-recordings';
import { meetingRecordingNote } from './19-meeting-recording-note';
import { unconfirmed } from './20-unconfirmed';
import { timesFromTheFuture } from './21-times-from-the-future';
import { messageLookups } from './22-message-lookups';
import { downloadingIndex } from './23-downloading-index';
import { meetingChats } from './24-meeting-chats';
import { choices } from './25-choices';
import { sameFile } from './26-same-file';
import { passcodeTime } from './27-passcode-time';
import type { Migration } from './migration';

/** In order; the place in the list is the version that a migration leads to. */
export const migrations: readonly Migration[] = [
  initialSchema,
  groupMembersCache,
  audioTranslation,
  messageEditing,
  translatedAudioDuration,
  userProfiles,
  audioTranscription,
  displayOptions,
  readBy,
  deletedConversations,
  meetings,
  meetingsTranslationControl,
  sendStatus,
  forwarded,
  pendingIndex,
  ghostMeetingConversations,
  deletionWatermark,
  meetingRecordings,
  meetingRecordingNote,
  unconfirmed,
  timesFromTheFuture,
  messageLookups,
  downloadingIndex,
  meetingChats,
  choices,
  sameFile,
  passcodeTime,
];
