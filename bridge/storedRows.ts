/**
 * Rows of the local database as they cross the bridge. Times are in milliseconds since the epoch,
 * lists and objects JSON text. Fields that may be left out take their column's default when the row
 * is stored; a row that is read back has them all.
 */

export type SqlValue = string | number | null;

/** A row of a page's own query, by the names of its columns. */
export type StoredRow = Record<string, SqlValue>;

/** What a statement that reads nothing did. */
export interface StatementResult {
  /** Number of rows that it changed. */
  changes: number;
  lastInsertRowid: number;
}

export type Flag = 0 | 1;

export type ConversationType = 'direct' | 'group' | 'meeting';
export type MessageType = 'text' | 'image' | 'video' | 'audio' | 'document' | 'location';
export type SendStatus = 'pending' | 'sent' | 'failed';
/** "uploading" is only shown, never stored. */
export type FileStatus =
  'pending' | 'uploading' | 'downloading' | 'downloaded' | 'failed' | 'expired';

export interface MessageRow {
  id: string;
  /** Two user ids sorted and joined by "_", a group's id, or "meeting_" and a meeting's id. */
  conversation_id: string;
  sender_id: string;
  /** The group's id for a group message. */
  receiver_id: string;
  text: string;
  /** As the service stamps it. */
  sent_at: number;
  delivered?: Flag | null;
  read?: Flag | null;
  /** 1 for a message of this account. */
  is_local?: Flag | null;
  /** When it was deleted on this device; null while it shows. */
  deleted_at?: number | null;
  message_type?: MessageType | null;
  conversation_type?: ConversationType | null;
  group_id?: string | null;
  sender_username?: string | null;
  /** Null for received messages. */
  send_status?: SendStatus | null;
  forwarded?: Flag | null;
  edited_at?: number | null;
  replied_to_message_id?: string | null;
  /** JSON list of the group members who read it. */
  read_by?: string | null;

  file_id?: string | null;
  file_url?: string | null;
  thumbnail_url?: string | null;
  thumbnail_local_path?: string | null;
  file_local_path?: string | null;
  file_status?: FileStatus | null;
  /** In percent. */
  file_download_progress?: number | null;
  /** When the service's copy of the file goes. */
  expires_at?: number | null;
  /** JSON object: details of the file, or a location's `latitude` and `longitude`. */
  metadata?: string | null;
  /** JSON object. */
  link_preview?: string | null;

  detected_language?: string | null;
  detection_confidence?: number | null;
  translated_text?: string | null;
  translated_to?: string | null;
  translation_timestamp?: number | null;

  translated_audio_path?: string | null;
  translated_audio_duration?: number | null;
  audio_translation_status?: string | null;
  audio_translation_error?: string | null;
  transcription_text?: string | null;
  transcription_language?: string | null;
  transcription_status?: string | null;
  transcription_error?: string | null;
  /** JSON object: which parts of a voice note are shown. */
  display_options?: string | null;
}

export interface ConversationRow {
  id: string;
  /** The other person; one row for each. */
  user_id: string;
  username: string;
  display_name?: string | null;
  avatar_url?: string | null;
  /** Older than `avatar_url`, which took its place; always null. */
  avatar?: string | null;
  preferred_language?: string | null;
  last_message?: string | null;
  last_message_time?: number | null;
  unread_count?: number | null;
  is_group?: Flag | null;

  /** Worked out when the list is read; no columns, so they can't be stored. */
  last_message_is_local?: Flag;
  last_message_delivered?: Flag;
  last_message_read?: Flag;
  last_message_send_status?: SendStatus | null;
}

export interface GroupRow {
  id: string;
  name: string;
  description?: string | null;
  avatar_url?: string | null;
  created_by: string;
  created_at: number;
  updated_at: number;
  /** Which notices the group's chat shows. */
  show_member_left?: Flag | null;
  show_member_removed?: Flag | null;
  show_member_added?: Flag | null;
}

export interface GroupMemberRow {
  group_id: string;
  user_id: string;
  username: string;
  role?: 'member' | 'admin';
  joined_at: number;
  display_name?: string | null;
  avatar_url?: string | null;
  preferred_language?: string | null;
}

export interface GroupMemberCacheRow {
  group_id: string;
  user_id: string;
  username: string;
  display_name: string | null;
  avatar_url: string | null;
  preferred_language: string | null;
  is_online: Flag;
  cached_at: number;
}

export interface MeetingRow {
  id: string;
  /** Nine digits, unique. */
  join_code: string;
  title: string;
  description: string | null;
  organizer_user_id: string;
  organizer_name: string | null;
  starts_at: number;
  ends_at: number;
  timezone: string;
  recurrence: string | null;
  join_url: string;
  /** Known only where the meeting was created or its passcode made anew. */
  passcode: string | null;
  /** By the service's clock; null where it doesn't say. */
  passcode_made_at: number | null;
  lobby_enabled: Flag;
  guests_allowed: Flag;
  translation_enabled: Flag;
  translation_control: string;
  link_enabled: Flag;
  /** JSON list. */
  languages: string | null;
  status: string;
  my_rsvp: string | null;
  created_at: number;
  updated_at: number;
  deleted_at: number | null;
}

export interface MeetingParticipantRow {
  meeting_id: string;
  participant_key: string;
  user_id: string | null;
  email: string | null;
  display_name: string | null;
  avatar_url: string | null;
  role: string;
  rsvp: string | null;
}

export type RecordingState =
  'grabando' | 'pausada' | 'guardada' | 'subiendo' | 'encargada' | 'lista' | 'fallida';

export interface MeetingRecordingRow {
  /** Its start in milliseconds. */
  id: number;
  file_path: string;
  name: string;
  note: string | null;
  duration_seconds: number;
  bytes: number;
  state: RecordingState;
  /** JSON list of the spoken languages, the main one first. */
  sources: string | null;
  acta_language: string | null;
  /** 1 when minutes were ordered. */
  with_acta: Flag;
  acta_email: string | null;
  job_id: number | null;
  job_opened_at: number | null;
  /** Bytes from which an interrupted upload goes on. */
  uploaded_up_to: number | null;
  failure_reason: string | null;
  created_at: number;
  updated_at: number;
}
