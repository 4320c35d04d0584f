export { FILE_SIZE_LIMITS, maxFilesPerPick, validateFileSize } from './fileKinds';
export { fileService } from './fileService';
export {
  type FileProgress,
  type PickedFile,
  revokeBlobUrl,
  type UploadResult,
} from './pickedFile';
export { uploadErrorText } from './upload';
