export { FILE_SIZE_LIMITS, maxFilesPerPick, validateFileSize } from './fileKinds';
export { fileService } from './fileService';
export {
  type FileProgress,
  type PickedFile,
  revokeBlobUrl,
  type UploadResult,
} from './pickedFile';
export { readInPieces } from './readInPieces';
export { uploadErrorText } from './upload';
