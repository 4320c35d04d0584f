export type { FileProgress, PickedFile, UploadResult } from './pickedFile';
