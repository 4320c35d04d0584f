import { create } from 'zustand';

export { isAllowListedAccount } from './allowList';
export { languageNoticeKey, languagesDiffer } from './callLanguages';
export { type CallRequest, type CallState, callStore } from './callStore';
export { formatLastSeen } from './formatLastSeen';
export {
  CallSetupModal,
  type CallSetupModalProps,
  GroupCallSetupModal,
  type GroupCallSetupModalProps,
} from './setupModals';

export const groupCallStore = create(() => ({ resetGroupCall() {} }));
export const translationBotService = { clearAllCache() {} };

/** Rings in the main window. */
export const IncomingCallHandler = () => null;

/** Apart, so that only the windows of participants load it. */
export const loadParticipantWindow = async () => ({ ParticipantWindow: () => null });
