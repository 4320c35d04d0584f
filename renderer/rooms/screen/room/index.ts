export { RoomGivesWay } from './RoomGivesWay';
export { RoomView } from './RoomView';
export type { RoomLeaving, RoomViewProps } from './roomViewProps';
export { saveTextFile } from './saveTextFile';
export { useRoomVolumes } from './useRoomVolumes';
