import { create } from 'zustand';

export { isAllowListedAccount } from './allowList';

/** "idle" while there is no call. */
export const callStore = create(() => ({ callState: 'idle', resetCall() {} }));
export const groupCallStore = create(() => ({ resetGroupCall() {} }));
export const translationBotService = { clearAllCache() {} };

/** Rings in the main window. */
export const IncomingCallHandler = () => null;

/** Apart, so that only the windows of participants load it. */
export const loadParticipantWindow = async () => ({ ParticipantWindow: () => null });
