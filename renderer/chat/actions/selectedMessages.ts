import type { MessageRow } from '../../../bridge';
import { canDeleteMessageForEveryone } from '../items';

export function canDeleteForEveryone(rows: MessageRow[]): boolean {
  const now = Date.now();
  return rows.length > 0 && rows.every((row) => canDeleteMessageForEveryone(row, now));
}

export function hasTextMessages(rows: MessageRow[]): boolean {
  return rows.some(({ text }) => text?.trim());
}

export function hasFileMessages(rows: MessageRow[]): boolean {
  return rows.some(isFileMessage);
}

export function isFileMessage({ message_type, file_id }: MessageRow): boolean {
  return (message_type ?? 'text') !== 'text' && Boolean(file_id);
}
