export { type PermissionEvent, parsePermissionEvent } from './people';
export { RoomControl, RoomControlGroup, type RoomControlProps, RoomControls } from './RoomControl';
export * from './room';
export { VideoGrid, type VideoGridProps } from './VideoGrid';
export { VideoView, type VideoViewProps } from './VideoView';
