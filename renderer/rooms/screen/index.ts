export { RoomControl, RoomControlGroup, RoomControls } from './RoomControl';
export * from './room';
export { useTilesForSpeakers } from './useTilesForSpeakers';
export { VideoGrid } from './VideoGrid';
export { VideoView } from './VideoView';
export { WindowGivesWay } from './WindowGivesWay';
