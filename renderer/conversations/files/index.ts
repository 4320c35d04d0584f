export { FILE_SIZE_LIMITS, maxFilesPerPick, validateFileSize } from './fileKinds';
export { fileService } from './fileService';
export { isFileHere, type LocalFile, openLocalFile, pathForSaving } from './localFile';
export {
  type FileProgress,
  type PickedFile,
  revokeBlobUrl,
  type UploadRefusal,
  type UploadResult,
} from './pickedFile';
export { readInPieces } from './readInPieces';
export { fetchServerFile, fileReference, isGoneFromServer, type ServerFile } from './serverFile';
export { isBrokenUpload, uploadErrorText } from './upload';
