export { type ChatEntry, groupConsecutiveImages } from './groupConsecutiveImages';
export { ImageGroupGrid, ImageGroupTile, type ImageGroupTileProps } from './ImageGroupGrid';
export { ImageMessage } from './ImageMessage';
export { ProgressRing, type ProgressRingProps } from './ProgressRing';
export { useFileOpening } from './useFileOpening';
export { useLoadedFile } from './useLoadedFile';
export { type MessageFile, useMessageFile } from './useMessageFile';
export { VideoMessage } from './VideoMessage';
export { VideoPlayer, type VideoPlayerProps } from './VideoPlayer';
