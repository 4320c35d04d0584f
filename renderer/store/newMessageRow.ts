import type { MessageRow } from '../../bridge';

/** Set later, each by what it belongs to. */
type LaterColumn =
  | 'deleted_at'
  | 'forwarded'
  | 'edited_at'
  | 'read_by'
  | 'display_options'
  | `translated_audio_${'path' | 'duration'}`
  | `audio_translation_${'status' | 'error'}`
  | `transcription_${'text' | 'language' | 'status' | 'error'}`;

/** All other columns, so that none is forgotten. */
type NewMessageRow = { [Column in Exclude<keyof MessageRow, LaterColumn>]: MessageRow[Column] };

/** Empty values are stored as null; a progress or a confidence of 0 says nothing, too. */
export function newMessageRow(message: MessageRow): NewMessageRow {
  return {
    id: message.id,
    conversation_id: message.conversation_id,
    sender_id: message.sender_id,
    receiver_id: message.receiver_id,
    text: message.text,
    sent_at: message.sent_at,
    delivered: message.delivered,
    read: message.read,
    is_local: message.is_local,
    message_type: message.message_type || 'text',
    conversation_type: message.conversation_type || 'direct',
    group_id: message.group_id || null,
    sender_username: message.sender_username || null,
    send_status: message.send_status || null,
    replied_to_message_id: message.replied_to_message_id || null,
    file_id: message.file_id || null,
    file_url: message.file_url || null,
    thumbnail_url: message.thumbnail_url || null,
    thumbnail_local_path: message.thumbnail_local_path || null,
    file_local_path: message.file_local_path || null,
    file_status: message.file_status || null,
    file_download_progress: message.file_download_progress || null,
    expires_at: message.expires_at || null,
    metadata: message.metadata || null,
    link_preview: message.link_preview || null,
    detected_language: message.detected_language || null,
    detection_confidence: message.detection_confidence || null,
    translated_text: message.translated_text || null,
    translated_to: message.translated_to || null,
    translation_timestamp: message.translation_timestamp || null,
  };
}
