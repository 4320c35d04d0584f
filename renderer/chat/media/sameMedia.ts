import type { MessageRow } from '../../../bridge';
import type { VideoMessageProps } from '../types';

/** Tells a view of a file to be drawn anew only for what it shows of its message. */
export function isSameMedia(columns: readonly (keyof MessageRow)[]) {
  return (before: VideoMessageProps, now: VideoMessageProps): boolean =>
    before.isLocal === now.isLocal &&
    before.downloadUrl === now.downloadUrl &&
    columns.every((column) => before.message[column] === now.message[column]);
}
