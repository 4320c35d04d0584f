export {
  FILE_SIZE_LIMITS,
  type FileKind,
  getFileType,
  maxFilesPerPick,
  validateFileSize,
} from './fileKinds';
export { fileService } from './fileService';
export {
  type FileProgress,
  type LocalFileResult,
  type PickedFile,
  revokeBlobUrl,
  type UploadRefusal,
  type UploadResult,
} from './pickedFile';
export { createStallWatchdog, readChunkWithTimeout } from './stalls';
export { uploadErrorText } from './upload';
