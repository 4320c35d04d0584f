export { createMediaRooms, type MediaRooms } from './mediaRooms';
