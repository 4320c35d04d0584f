export type { AccountFiles, AccountFolder } from './accountFiles';
export { createAccountFiles, DATA_FOLDERS, emptyMinutesFolder, NOT_ALLOWED } from './accountFiles';
export { type FileNeeds, registerFiles } from './fileChannels';
export { lastPathPart } from './fileTypes';
