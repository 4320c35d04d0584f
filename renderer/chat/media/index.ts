export { DocumentCard, type DocumentCardProps } from './DocumentCard';
export { DocumentMessage } from './DocumentMessage';
export { type ChatEntry, groupConsecutiveImages } from './groupConsecutiveImages';
export { ImageGroupGrid, ImageGroupTile, type ImageGroupTileProps } from './ImageGroupGrid';
export { ImageMessage } from './ImageMessage';
export { ProgressRing, type ProgressRingProps } from './ProgressRing';
export { useLoadedFile } from './useLoadedFile';
export { VideoMessage } from './VideoMessage';
export { VideoPlayer, type VideoPlayerProps } from './VideoPlayer';
