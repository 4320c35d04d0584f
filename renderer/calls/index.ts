export {
  ConversationCallButtons,
  GroupCallSetupModal,
  type GroupCallSetupModalProps,
} from './fromConversation';
export { groupCallStore } from './group/groupCallStore';
export { IncomingCallHandler } from './incoming';
export { CallScreen } from './oneToOne/audio';
export { callContact } from './oneToOne/callContact';
export { languageNoticeKey, languagesDiffer } from './oneToOne/callLanguages';
export { type CallRequest, type CallState, callStore } from './oneToOne/callStore';
export { translationBotService } from './oneToOne/translator';
export { CallWindowDragBar, CallWindowLoader, openCallWindow } from './window';

/** Apart, so that only the windows of participants load it. */
export const loadParticipantWindow = async () => ({ ParticipantWindow: () => null });
export { forgetCalls } from './forgetCalls';
