/** The client itself loads with the first room; see `createMediaRoom`. */
export type { Participant, RemoteParticipant, Room, RoomEventCallbacks } from 'livekit-client';
export * from './camera';
export * from './captions';
export * from './conventions';
export * from './devices';
export { forgetRooms } from './forgetRooms';
export * from './meetingChat';
export * from './screen';
export * from './session';
export * from './voices';
