import { create } from 'zustand';
import { type GroupCallState, NO_GROUP_CALL } from './groupCallState';
import { createJoining } from './groupJoining';
import { createGroupListeners } from './groupListeners';

/** The call with a group. Each window has its own; only the main window's hears of new calls. */
export const groupCallStore = create<GroupCallState>()((set, get) => ({
  ...NO_GROUP_CALL,
  ...createJoining(set, get),
  ...createGroupListeners(set, get),
  setMicrophoneEnabled: (microphoneEnabled) => set({ microphoneEnabled }),
  setCameraEnabled: (cameraEnabled) => set({ cameraEnabled }),
  setConnectionQuality: (connectionQuality) => set({ connectionQuality }),
  setIncomingGroupCall: (incomingGroupCall) => set({ incomingGroupCall }),
  clearIncomingGroupCall: () => set({ incomingGroupCall: null }),
}));
