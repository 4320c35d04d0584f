export { RoomView } from './RoomView';
export type { RoomViewProps } from './roomViewProps';
export { saveTextFile } from './saveTextFile';
export { useRoomVolumes } from './useRoomVolumes';
