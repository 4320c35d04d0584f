import type { MessageRow } from '../../../../bridge';
import type { MeetingChatMessage } from '../service';

/** A picture or video of a meeting in the shape in which the views of files take it. */
export function meetingMessageToRecord(message: MeetingChatMessage, isMine: boolean): MessageRow {
  const { id, meetingId, author, text, sentAt, attachment } = message;
  return {
    id,
    conversation_id: meetingId,
    conversation_type: 'meeting',
    sender_id: author.id,
    receiver_id: '',
    text,
    message_type: attachment?.mimeType.startsWith('video/') ? 'video' : 'image',
    sent_at: sentAt,
    is_local: isMine ? 1 : 0,
    file_id: attachment?.fileId,
    file_url: attachment?.url,
    thumbnail_url: attachment?.thumbnailUrl,
    metadata:
      attachment &&
      JSON.stringify({
        filename: attachment.name,
        file_size: attachment.size,
        mime_type: attachment.mimeType,
      }),
  };
}
