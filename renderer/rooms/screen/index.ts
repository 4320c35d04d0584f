export { RoomControl, RoomControlGroup, RoomControls } from './RoomControl';
export * from './room';
export { useGivingWay } from './useGivingWay';
export { useTilesForSpeakers } from './useTilesForSpeakers';
export { VideoGrid } from './VideoGrid';
export { VideoView } from './VideoView';
