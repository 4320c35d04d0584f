import type { LinkPreview } from '../../../bridge';
import { desktopApi } from '../../core/desktop';
import { base64ToBytes, withinTime } from '../../core/helpers';
import { holdAccount } from '../../store';
import { fileService } from '../files';
import type { SentLinkPreview } from './linkPreview';

/** A text doesn't wait longer than this for the picture of its link. */
export const PREVIEW_IMAGE_WAIT_MS = 6000;

/** Takes the address of a picture and answers the id of its uploaded copy, if there could be one. */
type UploadPicture = (address: string) => Promise<string | undefined>;

/**
 * A preview as it travels. The receivers never ask a page's host for its picture: they get a copy,
 * when it could be uploaded in time.
 */
export async function toWirePreview(
  preview: LinkPreview | null | undefined,
  uploadPicture: UploadPicture,
  waitMs = PREVIEW_IMAGE_WAIT_MS,
): Promise<SentLinkPreview | undefined> {
  if (!preview) return undefined;
  const { image, thumbnail_file_id: _former, ...sent } = preview as LinkPreview & SentLinkPreview;
  if (!image) return sent;
  const fileId = await withinTime(uploadPicture(image), waitMs).catch(() => undefined);
  return fileId ? { ...sent, thumbnail_file_id: fileId } : sent;
}

/** For those who will read the message: the service shows its files to nobody else. */
export function makePreviewImageUploader(receiverId: string, groupId?: string): UploadPicture {
  return async (address) => {
    const checkAccount = holdAccount();
    const file = await fetchPreviewPicture(address);
    if (!file) return undefined;
    checkAccount();
    const picked = { uri: '', name: 'preview.jpg', size: file.size, type: file.type, file };
    const upload = await fileService.uploadFile(picked, 'image', receiverId, undefined, groupId);
    return upload.success ? upload.file_id : undefined;
  };
}

/** The picture that a page shows of itself. Only the main process may ask its host. */
export async function fetchPreviewPicture(address: string): Promise<Blob | undefined> {
  const picture = await desktopApi.descargarImagenDeVistaPrevia(address);
  if (!picture.success || !picture.base64) return undefined;
  return new Blob([base64ToBytes(picture.base64)], { type: picture.mimeType || 'image/jpeg' });
}
