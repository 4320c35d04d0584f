import type { Flag } from '../../../bridge';

/** One entry of the conversation list: another person, a group, or the chat of a meeting. */
export interface ConversationSummary {
  /** Two user ids sorted and joined by "_", a group's id, or "meeting_" and a meeting's id. */
  id: string;
  /** The other person's id, the group's, or the meeting's. */
  user_id: string;
  /** The other person's user name, the group's name, or the meeting's title. */
  username: string;
  display_name?: string | null;
  avatar_url?: string | null;
  avatar?: string | null;
  preferred_language?: string | null;

  last_message?: string | null;
  last_message_time?: number | null;
  last_message_is_local?: Flag;
  last_message_delivered?: Flag;
  last_message_read?: Flag;
  unread_count?: number | null;

  is_group?: boolean;
  /** Of groups and meetings always false. Who is online is known to the people's store. */
  isOnline?: boolean;

  is_meeting?: boolean;
  meeting_id?: string;
  meeting_status?: string;
}
