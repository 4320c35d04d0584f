export { RoomControl, RoomControlGroup, type RoomControlProps, RoomControls } from './RoomControl';
export { VideoGrid, type VideoGridProps } from './VideoGrid';
export { VideoView, type VideoViewProps } from './VideoView';
