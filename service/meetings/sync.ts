import type { Data, Meeting } from '../data';

export type MeetingSync = ReturnType<typeof createMeetingSync>;

/** An account's meetings as the list of its conversations shows them. */
export function createMeetingSync({ meetings, meetingChats }: Data) {
  function toItem(meeting: Meeting, userId: string) {
    const { id, title, status, starts_at, ends_at, created_at } = meeting;
    const [last] = meetingChats.page({ meeting: id, user: userId, limit: 1, offset: 0 });
    return {
      id,
      conversation_id: `meeting_${id}`,
      title,
      state: status,
      my_role: meetings.person(id, userId)?.role,
      starts_at,
      ends_at,
      last_message_id: last?.id ?? null,
      last_message_preview: last ? last.content.text || '📎 Archivo' : null,
      last_message_time: last?.sent_at ?? null,
      last_message_sender_id: last?.sender_id ?? null,
      unread_count: meetingChats.countUnread(id, userId),
      updated_at: last?.sent_at ?? created_at,
      created_at,
    };
  }

  return {
    /** Those in which anything changed after this number; all of them after none. */
    changedOf: (userId: string, since = 0) =>
      meetings.changedOf(userId, since).map((meeting) => toItem(meeting, userId)),
  };
}
