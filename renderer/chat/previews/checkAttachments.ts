import { maxFilesPerPick } from '../../conversations';
import { attachmentSizeLimit, isAllowedFileKind } from './fileRules';

export interface RejectedFile {
  name: string;
  reason: 'empty-or-folder' | 'kind-not-allowed' | 'too-large';
  /** In bytes, of a file that is too large: how large it is, and how large it may be. */
  size?: number;
  limit?: number;
}

export interface AttachmentCheck {
  accepted: File[];
  rejected: RejectedFile[];
  /** How many more could have been sent, but not all at once. */
  overCount: number;
}

/** Sorts files that somebody chose, dropped or pasted. */
export function checkAttachments(files: readonly File[]): AttachmentCheck {
  const check: AttachmentCheck = { accepted: [], rejected: [], overCount: 0 };
  for (const file of files) {
    const refusal = refusalOf(file);
    if (refusal) check.rejected.push({ name: file.name, ...refusal });
    else if (check.accepted.length < maxFilesPerPick) check.accepted.push(file);
    else check.overCount += 1;
  }
  return check;
}

function refusalOf({ name, type, size }: File): Omit<RejectedFile, 'name'> | null {
  if (size === 0) return { reason: 'empty-or-folder' };
  if (isAllowedFileKind(name, type) !== true) return { reason: 'kind-not-allowed' };
  const limit = attachmentSizeLimit(type);
  return size > limit ? { reason: 'too-large', size, limit } : null;
}

export type AttachRefusal<Refusal = unknown> =
  | { kind: 'none' }
  | {
      kind: 'attach';
      reason: RejectedFile['reason'] | 'over-count' | Refusal;
      /** Of the file, when the notice is about one. */
      name?: string;
      /** How many more were not sent. */
      others: number;
    };

/** The one notice about all that was not sent. */
export function summarizeAttachRefusal<Refusal>(
  { rejected, overCount }: Pick<AttachmentCheck, 'rejected' | 'overCount'>,
  uploads: readonly { ok: boolean; refusal?: Refusal }[],
): AttachRefusal<Refusal | undefined> {
  const [refused] = rejected;
  const failed = uploads.filter(({ ok }) => !ok);
  const others = rejected.length + overCount + failed.length - 1;
  if (refused) return { kind: 'attach', reason: refused.reason, name: refused.name, others };
  if (failed[0]) return { kind: 'attach', reason: failed[0].refusal, others };
  return overCount > 0 ? { kind: 'attach', reason: 'over-count', others } : { kind: 'none' };
}
