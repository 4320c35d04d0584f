import { API_URL } from '../../core/constants';
import { formatFileSize } from '../../core/helpers';
import { authHeader } from '../../core/net';
import { downloadFile } from './download';
import { downscaleImage } from './downscaleImage';
import { getFileIcon, getFileType, getMessageType, shouldAutoDownload } from './fileKinds';
import { saveLocalCopy } from './localCopy';
import { revokeBlobUrl } from './pickedFile';
import { pickDocument, pickImage, takePhoto } from './pickers';
import { uploadFile } from './upload';

/** Everything that a window does with the files of its chats. */
export const fileService = {
  getBaseUrl: () => API_URL,
  getAuthHeaders: authHeader,

  getFileType,
  getMessageType,
  getFileIcon,
  formatFileSize,
  shouldAutoDownload,

  pickDocument,
  pickImage,
  takePhoto,
  processImageForUpload: downscaleImage,
  revokeBlobUrl,

  uploadFile,
  downloadFile,
  saveLocalCopy,
};
