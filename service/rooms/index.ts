export { createMediaRooms, type MediaRooms, type RoomOptions, type Rooms } from './mediaRooms';
export type { Words } from './translation';
export { PHRASE_COUNT, phraseIn } from './voices';
