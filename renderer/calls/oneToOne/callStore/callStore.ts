import { create } from 'zustand';
import { tellOfCalls } from '../../tellOfCalls';
import { createAnswering } from './answering';
import { createCallListeners } from './callListeners';
import { type CallState, NO_CALL } from './callState';
import { createEnding } from './ending';
import { createPlacing, isInCall } from './placing';

/** The call with one other person. Each window has its own, and follows the call by itself. */
export const callStore = create<CallState>()((set, get, { subscribe }) => ({
  ...NO_CALL,
  ...createPlacing(set, get, subscribe),
  ...createAnswering(set, get),
  ...createEnding(set, get),
  ...createCallListeners(set, get, subscribe),
  setMicrophoneEnabled: (microphoneEnabled) => set({ microphoneEnabled }),
  setCameraEnabled: (cameraEnabled) => set({ cameraEnabled }),
  setConnectionQuality: (connectionQuality) => set({ connectionQuality }),
}));

tellOfCalls(callStore, isInCall);
