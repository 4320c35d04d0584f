export { bringForward } from './appWindow';
export { registerCallWindow } from './callWindow';
export { registerDisplayBlocker } from './displayBlocker';
export { registerInPersonWindow } from './inPersonWindow';
export { registerMeetingWindow } from './meetingWindow';
export { isAppPage } from './navigationGuard';
export { registerParticipantWindows } from './participantWindows';
export { registerWindowActions } from './windowActions';
export { createWindowManager, type WindowManager } from './windowManager';
