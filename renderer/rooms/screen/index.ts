export { VideoGrid, type VideoGridProps } from './VideoGrid';
export { VideoView, type VideoViewProps } from './VideoView';
