export { type ChatEntry, groupConsecutiveImages } from './groupConsecutiveImages';
export { probeBlobUrl } from './probeBlobUrl';
