import { setMeetingConversationStatus, useMessagesStore } from '../../conversations';
import { logger } from '../../core/log';
import { type MeetingStatus, parseMeetingRef } from '../../core/meetings';
import { currentAccountId } from '../../core/session';
import { addListeners, type MessagingEvents, messagingSocketService } from '../../core/sockets';
import { watchAccount } from '../../store';
import { noteChange } from './lastChanges';
import { listChats } from './listChats';
import { insertMeetingByStart } from './meetingList';
import type { GetMeetings, SetMeetings } from './meetingsState';

/** One change often brings several notices, and one person may invite to many meetings. */
const MEETING_REFETCH_DELAY_MS = 500;
/** More than these are read at once. */
const MANY_MEETINGS = 5;

/** Keeps the meetings, and the list of their chats, as the service tells. */
export function listenToMeetings(set: SetMeetings, get: GetMeetings): () => void {
  const changed = new Set<string>();
  let timer: ReturnType<typeof setTimeout> | undefined;

  function readSoon(id: string): void {
    changed.add(id);
    timer ??= setTimeout(read, MEETING_REFETCH_DELAY_MS);
  }

  async function read(): Promise<void> {
    timer = undefined;
    const ids = [...changed];
    changed.clear();
    const isSameAccount = watchAccount();
    const { fetchMeeting, fetchAllMeetings } = get();
    const found =
      ids.length > MANY_MEETINGS
        ? (await fetchAllMeetings()).filter(({ id }) => ids.includes(id))
        : (await Promise.all(ids.map(fetchMeeting))).filter((meeting) => meeting != null);
    if (found.length > 0 && isSameAccount()) listChats(found);
  }

  function setStatus(id: string, status: MeetingStatus): void {
    if (setMeetingConversationStatus(currentAccountId(), id, status)) {
      void useMessagesStore.getState().reloadGroupsAndMeetings();
    }
    const { meetings, getMeetingById } = get();
    const meeting = getMeetingById(id);
    if (!meeting || meeting.status === status) return;
    set({ meetings: insertMeetingByStart(meetings, { ...meeting, status }) });
  }

  /** A notice that names no meeting tells nothing. */
  const about = (act: (id: string) => void) => (payload: unknown) => {
    const meeting = parseMeetingRef(payload);
    if (!meeting) return;
    noteChange(meeting.meetingId);
    act(meeting.meetingId);
  };

  const removeListeners = addListeners<MessagingEvents>(messagingSocketService, {
    meeting_invited: about((id) => {
      logger.general.log('[Meetings] Invitación recibida:', id);
      readSoon(id);
    }),
    meeting_updated: about(readSoon),
    meeting_cancelled: about((id) => {
      logger.general.log('[Meetings] Reunión cancelada:', id);
      setStatus(id, 'cancelled');
    }),
    meeting_started: about((id) => setStatus(id, 'live')),
    meeting_ended: about((id) => setStatus(id, 'ended')),
  });
  logger.general.log('[Meetings] Escuchando avisos de reuniones');

  return () => {
    clearTimeout(timer);
    removeListeners();
  };
}
