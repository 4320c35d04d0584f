import { create } from 'zustand';

export {
  CallSetupModal,
  type CallSetupModalProps,
  GroupCallSetupModal,
  type GroupCallSetupModalProps,
  sayThatCallsAreMissing,
} from './fromConversation';
export { IncomingCallHandler } from './incoming';
export { CallScreen } from './oneToOne/audio';
export { callContact } from './oneToOne/callContact';
export { languageNoticeKey, languagesDiffer } from './oneToOne/callLanguages';
export { type CallRequest, type CallState, callStore } from './oneToOne/callStore';
export { translationBotService } from './oneToOne/translator';
export { CallWindowDragBar, CallWindowLoader, openCallWindow } from './window';

export const groupCallStore = create(() => ({ resetGroupCall() {} }));

/** Apart, so that only the windows of participants load it. */
export const loadParticipantWindow = async () => ({ ParticipantWindow: () => null });
