import type { ConversationType, MessageType } from '../../../bridge';
import type { MeetingControl } from '../meetings';
import type { SharedServerEvents } from './callEvents';

/**
 * What travels over the messaging socket. Payloads are passed on as they came, so any field may be
 * missing: whoever listens checks what it needs. Times are in milliseconds since the epoch.
 */

interface MessageRecord {
  id: string;
  conversation_type: ConversationType;
  sender_id: string;
  sender_username: string;
  receiver_id: string;
  group_id: string;
  meeting_id: string;
  /** "text" when neither is there. */
  type: MessageType;
  message_type: MessageType;
  text: string | null;
  sent_at: number;
  replied_to_message_id: string | null;
  file_id: string | null;
  file_url: string | null;
  thumbnail_url: string | null;
  metadata: Record<string, unknown> | null;
  expires_at: number | null;
  link_preview: Record<string, unknown> | null;
}

interface LastReads {
  /** "direct_" and a user's id, with a time; "group_" and a group's id, with a time for each user. */
  last_reads: Record<string, number | Record<string, number>>;
  reader_id: string | null;
}

interface GroupRecord {
  id: string;
  group_id: string;
  name: string;
  description: string | null;
  avatar_url: string | null;
  created_by: string;
  created_at: number;
  updated_at: number;
  show_member_left: boolean | number;
  show_member_removed: boolean | number;
  show_member_added: boolean | number;
  members: { user_id?: string; username?: string; role?: string; joined_at?: number }[];
}

/** Without `meeting_id` and `meetingId` an event of a meeting means nothing. */
interface MeetingReference {
  meeting_id?: string;
  meetingId?: string;
  join_code?: string;
  title?: string;
  starts_at?: number;
  ends_at?: number;
  status?: string;
}

interface MeetingParticipant extends MeetingReference {
  participant_identity?: string;
  participantIdentity?: string;
}

interface MeetingTyping {
  meeting_id?: string;
  user_id?: string;
  username?: string;
}

export interface MeetingServerEvents {
  meeting_invited: MeetingReference;
  meeting_updated: MeetingReference & {
    translation_control?: MeetingControl;
    chat_control?: MeetingControl;
    files_control?: MeetingControl;
    guest_language_control?: MeetingControl;
  };
  meeting_started: MeetingReference;
  /** `reason` is "time_limit" when the meeting lasted as long as it may. */
  meeting_ended: MeetingReference & { reason?: string };
  meeting_cancelled: MeetingReference;
  meeting_participant_removed: MeetingReference & { reason?: string };
  meeting_time_limit_warning: {
    meeting_id?: string;
    meetingId?: string;
    seconds_left?: number;
    limit_seconds?: number;
  };
  meeting_participant_permissions: {
    meeting_id?: string;
    participant_identity?: string;
    chat?: boolean;
    files?: boolean;
    set_by?: string;
  };
  meeting_participant_role: {
    meeting_id?: string;
    participant_identity?: string;
    role?: string;
    set_by?: string;
  };
  meeting_participant_joined: MeetingParticipant & {
    display_name?: string;
    displayName?: string;
    spoken_language?: string;
    spokenLanguage?: string;
    language?: string;
  };
  meeting_participant_left: MeetingParticipant;
  meeting_language_declared: MeetingParticipant & { language?: string };
  /** `ok` is false when the translation failed. */
  meeting_translation_status: MeetingParticipant & {
    ok?: boolean;
    language?: string;
    spoken_language?: string;
    reason?: string;
    error?: string;
    message?: string;
  };
  meeting_lobby_waiting: MeetingReference;
  meeting_starting: MeetingReference;
  /** The join answer for the guest who was let in. */
  meeting_guest_admitted: Record<string, unknown>;
  meeting_guest_denied: { meeting_id?: string; participant_identity?: string };
  meeting_typing: MeetingTyping;
  meeting_stop_typing: MeetingTyping;
}

export interface MessagingServerEvents extends SharedServerEvents, MeetingServerEvents {
  new_message: Partial<MessageRecord>;
  group_message: Partial<MessageRecord>;
  /** With the time under which the service keeps the message, like the next. */
  message_sent: { message_id?: string; sent_at?: number };
  group_message_sent: { message_id?: string; sent_at?: number };
  message_error: { message_id?: string; id?: string; error?: string };
  group_message_error: { message_id?: string; error?: string };
  message_status_update: {
    message_id?: string;
    status?: 'delivered' | 'read';
    conversation_type?: ConversationType;
  };
  /** Kept by the service while the person was away, like the next. */
  pending_message: Partial<MessageRecord>;
  pending_messages: { messages?: Partial<MessageRecord>[] };
  message_edited: {
    message_id?: string;
    new_text?: string;
    edited_at?: number;
    link_preview?: Record<string, unknown> | null;
  };
  message_deleted: { message_id?: string; meeting_id?: string };
  file_expired: { message_id?: string };
  /** With `delivered_to_all` false nothing changes. */
  group_message_delivered: { message_id?: string; delivered_to_all?: boolean };
  group_message_read: { message_id?: string; user_id?: string };
  last_read_sync: Partial<LastReads>;
  last_read_update: Partial<LastReads>;
  member_typing: { group_id?: string; user_id?: string; username?: string };
  user_typing: { user_id?: string; username?: string };
  user_stop_typing: { user_id?: string };
  member_joined: { group_id?: string; user_id?: string; username?: string };
  member_left: { group_id?: string; user_id?: string };
  member_removed: { group_id?: string; user_id?: string };
  group_created: Partial<GroupRecord>;
  group_updated: {
    group_id?: string;
    name?: string;
    description?: string | null;
    avatar_url?: string | null;
  };
  group_deleted: { group_id?: string; id?: string };
  user_profile_updated: {
    user_id?: string;
    username?: string;
    display_name?: string | null;
    profile_picture_url?: string | null;
    preferred_language?: string | null;
  };
  app_state_confirmed: unknown;
  app_state_error: unknown;
}

interface MessagingLocalEvents {
  /** On each connection, also after a break, once what waited has been sent. */
  connect: Record<string, never>;
  disconnect: { reason: string };
  error: { message: string };
}

export type MessagingEvents = MessagingServerEvents & MessagingLocalEvents;

/** Kept while the socket is down, but for the notices of typing. */
export interface MessagingClientEvents {
  send_message: Partial<MessageRecord> & Pick<MessageRecord, 'id'>;
  message_delivered: { message_id: string; sender_id: string; group_id?: string };
  message_read: MessageReadReceipt | MeetingReadReceipt;
  delete_message: {
    message_id: string;
    deleter_id: string;
    receiver_id?: string;
    group_id?: string;
    meeting_id?: string;
  };
  typing: { target_id: string };
  stop_typing: { target_id: string };
  group_typing: { group_id: string; user_id: string; username: string };
  group_stop_typing: { group_id: string; user_id: string };
  meeting_typing: { meeting_id: string };
  meeting_stop_typing: { meeting_id: string };
}

interface MessageReadReceipt {
  message_id: string;
  sender_id: string;
  reader_id: string;
  receiver_id?: string;
  group_id?: string;
  conversation_type?: ConversationType;
}

export interface MeetingReadReceipt {
  message_ids: string[];
  reader_id: string;
  meeting_id: string;
  conversation_type?: 'meeting';
}
