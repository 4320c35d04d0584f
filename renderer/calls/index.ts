export { callContact } from './callContact';
export { forgetCalls } from './forgetCalls';
export { ConversationCallButtons } from './fromConversation';
export * from './group';
export { CallHistoryScreen } from './history';
export { IncomingCallHandler } from './incoming';
export { LocalTranslationScreen } from './inPerson';
export { CallScreen } from './oneToOne/audio';
export { callStore } from './oneToOne/callStore';
export { StartingVideoCall, VideoCallScreen } from './oneToOne/video';
export { CallWindowDragBar, CallWindowLoader } from './window';

/** Apart, so that only the windows of participants load it. */
export const loadParticipantWindow = () => import('./inPerson/participantWindow');
