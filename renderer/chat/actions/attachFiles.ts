import i18next from 'i18next';
import { showErrorNotice } from '../../core/notices';
import { checkAttachments } from '../previews';
import { refuseMore } from './attachFromDialog';
import { type ChatTarget, isSenderSignedIn, refuseSize, sendPickedFile } from './sendPickedFile';

/** Sends what was dropped or pasted, one after the other, and tells why something was not sent. */
export async function attachFiles(
  target: ChatTarget,
  files: File[],
  replyToId: string | null,
): Promise<void> {
  const { accepted, rejected, overCount } = checkAttachments(files);
  for (const file of accepted) {
    if (!isSenderSignedIn(target)) return;
    await sendPickedFile(target, file, replyToId);
  }

  const [refused] = rejected;
  if (overCount > 0) refuseMore();
  else if (refused && refused.reason !== 'kind-not-allowed') {
    refuseSize(refused.name, refused.size ?? 0, refused.limit ?? 0);
  } else if (refused) showErrorNotice(i18next.t('files.uploadErrors.invalidFileType'));
}
