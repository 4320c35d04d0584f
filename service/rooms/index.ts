export { createMediaRooms, type MediaRooms, type RoomOptions } from './mediaRooms';
export type { Words } from './translation';
