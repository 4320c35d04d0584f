export { RoomControl, RoomControlGroup, RoomControls } from './RoomControl';
export * from './room';
export { VideoGrid } from './VideoGrid';
export { VideoView } from './VideoView';
