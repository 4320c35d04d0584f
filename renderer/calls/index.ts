import { create } from 'zustand';

export { isAllowListedAccount } from './allowList';
export { formatLastSeen } from './formatLastSeen';
export { languageNoticeKey, languagesDiffer } from './oneToOne/callLanguages';
export { type CallRequest, type CallState, callStore } from './oneToOne/callStore';
export { translationBotService } from './oneToOne/translator';
export {
  CallSetupModal,
  type CallSetupModalProps,
  GroupCallSetupModal,
  type GroupCallSetupModalProps,
} from './setupModals';

export const groupCallStore = create(() => ({ resetGroupCall() {} }));

/** Rings in the main window. */
export const IncomingCallHandler = () => null;

/** Apart, so that only the windows of participants load it. */
export const loadParticipantWindow = async () => ({ ParticipantWindow: () => null });
