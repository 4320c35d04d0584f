import i18next from 'i18next';
import { useMessagesStore } from '../../conversations';
import { showErrorNotice } from '../../core/notices';
import { checkAttachments } from '../previews';
import { refuseMore } from './attachFromDialog';
import { type ChatTarget, placeOf, prepareFile, refuseSize } from './sendingFiles';

/** Sends what was dropped or pasted, one after the other, and tells why something was not sent. */
export function attachFiles(target: ChatTarget, chosen: File[], replyToId: string | null): void {
  const { accepted, rejected, overCount } = checkAttachments(chosen);
  const files = accepted.map((file) => ({
    name: file.name,
    size: file.size,
    type: file.type,
    repliedToId: replyToId,
    open: () => prepareFile(target, file),
  }));
  void useMessagesStore.getState().sendFiles(placeOf(target), files);

  const [refused] = rejected;
  if (overCount > 0) refuseMore();
  else if (refused && refused.reason !== 'kind-not-allowed') {
    refuseSize(refused.name, refused.size ?? 0, refused.limit ?? 0);
  } else if (refused) showErrorNotice(i18next.t('files.uploadErrors.invalidFileType'));
}
