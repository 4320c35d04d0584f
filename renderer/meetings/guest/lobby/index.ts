export { type LobbyPhase, LobbyScreen } from './LobbyScreen';
export { useAdmissionPolling } from './useAdmissionPolling';
export { useGuestMeetingEvents } from './useGuestMeetingEvents';
export { useOnReconnect } from './useOnReconnect';
export { useStuckTimer } from './useStuckTimer';
