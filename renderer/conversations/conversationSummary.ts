import type { ConversationRow } from '../../bridge';

/**
 * One entry of the conversation list: another person, a group, or the chat of a meeting. `user_id`
 * and `username` are then those of the person, the group or the meeting.
 */
export interface ConversationSummary extends Omit<ConversationRow, 'is_group'> {
  is_group?: boolean;
  /** Of groups and meetings always false. Who is online is known to the people's store. */
  isOnline?: boolean;
  is_meeting?: boolean;
  meeting_id?: string;
  meeting_status?: string;
}
