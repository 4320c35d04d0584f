/**
 * The second door: what somebody needs before they are in a room. It leads to nothing of the room itself,
 * whose code a guest's browser only loads once they may come in.
 */
export { type SpokenWords, TIME_TO_SAVE_MS } from './captions/spokenWords';
export { sendClientReport } from './session/clientReport';
export { buildRoomSession, type RoomSession } from './session/roomSession';
export { useLatest } from './session/useLatest';
export { type MeetingRoomEvents, useMeetingRoomEvents } from './session/useMeetingRoomEvents';
