import type { MessageRow } from '../../../bridge';
import { insertBySentAt } from './messageList';

/** A file that waits for its turn or is on its way, in whichever conversation one looks. */
export interface RunningUpload {
  /** Stored before the file is uploaded. */
  messageId: string;
  conversationId: string;
  /** Of its preparation and its upload together. */
  percent: number;
  /** Lent by the page for as long as it is uploaded. */
  address?: string;
  /** When the file before it went out: it stands below that, as it will when it goes out itself. */
  after?: number;
}

/** The messages of a conversation, with how far the files of some have come. */
export function withUploads(messages: MessageRow[], uploads: RunningUpload[]): MessageRow[] {
  const running = new Map(uploads.map((upload) => [upload.messageId, upload]));
  if (!messages.some(({ id }) => running.has(id))) return messages;
  const shown = messages.map((message): MessageRow => {
    const upload = running.get(message.id);
    if (!upload) return message;
    return {
      ...message,
      sent_at: Math.max(message.sent_at, upload.after ?? 0),
      file_status: 'uploading',
      file_download_progress: upload.percent,
      file_local_path: upload.address ?? null,
    };
  });
  return insertBySentAt(shown, []);
}
