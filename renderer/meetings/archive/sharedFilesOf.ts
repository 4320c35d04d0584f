import type { MeetingChatAttachment, MeetingChatMessage } from '../../rooms';

export interface SharedFile extends MeetingChatAttachment {
  /** The message that shared it first. */
  messageId: string;
  sharedBy: string;
  sharedAt: number;
}

/** Each file once, the newest first. */
export function sharedFilesOf(messages: readonly MeetingChatMessage[]): SharedFile[] {
  const files = new Map<string, SharedFile>();
  for (const { id, author, sentAt, attachment } of messages) {
    if (!attachment?.fileId) continue;
    const known = files.get(attachment.fileId);
    if (known && known.sharedAt <= sentAt) continue;
    const share = { messageId: id, sharedBy: author.name, sharedAt: sentAt };
    files.set(attachment.fileId, { ...attachment, ...share });
  }
  return [...files.values()].sort((one, other) => other.sharedAt - one.sharedAt);
}
