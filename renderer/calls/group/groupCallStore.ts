import { create } from 'zustand';
import { tellOfCalls } from '../tellOfCalls';
import { type GroupCallState, isInGroupCall, NO_GROUP_CALL } from './groupCallState';
import { createJoining } from './groupJoining';
import { createGroupListeners } from './groupListeners';
import { createInvitations } from './invitations';

/** The call with a group. Each window has its own; only the main window's hears of new calls. */
export const groupCallStore = create<GroupCallState>()((set, get) => ({
  ...NO_GROUP_CALL,
  ...createJoining(set, get),
  ...createGroupListeners(set, get),
  ...createInvitations(set, get),
  setMicrophoneEnabled: (microphoneEnabled) => set({ microphoneEnabled }),
  setCameraEnabled: (cameraEnabled) => set({ cameraEnabled }),
  setConnectionQuality: (connectionQuality) => set({ connectionQuality }),
}));

tellOfCalls(groupCallStore, isInGroupCall);
