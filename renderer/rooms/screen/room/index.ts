export { RoomView } from './RoomView';
export type { RoomViewProps } from './roomViewProps';
