/*
 * Opens the data file, brings its tables up to date and hands out one object with a store for each
 * kind of data. All stores share one connection, so together can put writes to several of them
 * into one transaction; its work must be synchronous, as the driver's transactions don't wait for
 * promises. The stores also draw their change numbers from the same counter. Types and helpers of
 * the stores are exported again from here.
 */
import { CALLER_ID_TABLES, createCallerIds } from './callerIds';
import { CALL_TABLES, createCalls } from './calls';
import { CONTACT_TABLES, createContacts } from './contacts';
import { openDataFile } from './dataFile';
import { createFiles, FILE_TABLES } from './files';
import { createGroups, GROUP_TABLES } from './groups';
import { createJobs, JOB_TABLES } from './jobs';
import { createMeetingChats, MEETING_CHAT_TABLES } from './meetingChats';
import { createMeetings, MEETING_TABLES } from './meetings';
import { createMessages, MESSAGE_TABLES } from './messages';
import { createPhoneNumbers, PHONE_NUMBER_TABLES } from './phoneNumbers';
import { createPictureStore, PICTURE_TABLES } from './pictures';
import { createReferrals, REFERRAL_TABLES } from './referrals';
import { createSessions, SESSION_TABLES } from './sessions';
import { createTranscripts, TRANSCRIPT_TABLES } from './transcripts';
import { createUsers, USER_TABLES } from './users';
import { createVoiceFingerprints, VOICE_FINGERPRINT_TABLES } from './voiceFingerprints';

export type { CallerId, CallerIds } from './callerIds';
export type { CallRow, Calls } from './calls';
export type { Contacts } from './contacts';
export type { Files, StoredFile } from './files';
export type { Group, Groups, Member } from './groups';
export type { Job } from './jobs';
export type { MeetingChatPage, MeetingMessage } from './meetingChats';
export type {
  Meeting,
  MeetingPerson,
  MeetingRole,
  MeetingSettings,
  Meetings,
} from './meetings';
export {
  type Conversation,
  correctText,
  directConversationId,
  type Message,
  type MessageContent,
  type Messages,
} from './messages';
export type {
  PhoneNumber,
  PhoneNumberChanges,
  PhoneNumbers,
  RequirementStates,
} from './phoneNumbers';
export type { PictureStore } from './pictures';
export type { Referral, Referrals } from './referrals';
export type { Session, Sessions } from './sessions';
export { hasDeletedAccount, shownName, type User, type Users } from './users';
export type { VoiceFingerprint, VoiceFingerprints } from './voiceFingerprints';

/**
 * Derived from openData, so a store that is added there appears here by itself.
 */
export type Data = ReturnType<typeof openData>;

/**
 * Joined into one script without a separator, so each text must end its last statement with a
 * semicolon.
 */
const TABLES = [
  USER_TABLES,
  SESSION_TABLES,
  CONTACT_TABLES,
  PICTURE_TABLES,
  GROUP_TABLES,
  MESSAGE_TABLES,
  FILE_TABLES,
  REFERRAL_TABLES,
  CALL_TABLES,
  CALLER_ID_TABLES,
  VOICE_FINGERPRINT_TABLES,
  MEETING_TABLES,
  MEETING_CHAT_TABLES,
  TRANSCRIPT_TABLES,
  PHONE_NUMBER_TABLES,
  JOB_TABLES,
];

/** Everything that the service keeps, by table. */
export function openData(folder: string) {
  // Passed on to each store. The result offers lastChange but not nextChange: only the stores
  // raise the number, along with their writes.
  const file = openDataFile(folder);
  const { database } = file;
  // Must come before the stores are made: they prepare their statements at once, and SQLite
  // refuses one that names a table that doesn't exist. The contacts, for example, also read
  // conversations and group_members.
  database.exec(TABLES.join(''));
  // CREATE TABLE IF NOT EXISTS leaves an existing table as it is, so a column that came later has
  // to be added separately. Where it is already there, the call does nothing.
  file.addMissingColumn('meetings', 'passcode_made_at INTEGER');
  // SQLite adds a NOT NULL column only with a default; rows that exist already get 0.
  file.addMissingColumn('meetings', 'was_held INTEGER NOT NULL DEFAULT 0');
  return {
    id: file.id,
    signingKey: file.signingKey,
    lastChange: file.lastChange,
    users: createUsers(file),
    sessions: createSessions(file),
    contacts: createContacts(file),
    pictures: createPictureStore(file),
    groups: createGroups(file),
    messages: createMessages(file),
    files: createFiles(file),
    referrals: createReferrals(file),
    calls: createCalls(file),
    callerIds: createCallerIds(file),
    voiceFingerprints: createVoiceFingerprints(file),
    meetings: createMeetings(file),
    meetingChats: createMeetingChats(file),
    transcripts: createTranscripts(file),
    phoneNumbers: createPhoneNumbers(file),
    jobs: createJobs(file),
    /** All of the work is kept, or none of it. */
    together: <Result>(work: () => Result): Result => database.transaction(work)(),
    // The stores can't be used after this, since their statements belong to the closed connection.
    close: () => database.close(),
  };
}
