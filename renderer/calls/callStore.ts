import { create } from 'zustand';

export interface CallRequest {
  calleeId: string;
  calleeUsername: string;
  /** Codes of what either side speaks. */
  sourceLanguage: string;
  targetLanguage: string;
  translationEnabled: boolean;
  callType: 'audio' | 'video';
  /** Of the caller's translated voice. */
  voiceGender?: string;
  /** The languages that were proposed before the caller chose. */
  idiomasComoVenian?: { caller: string; callee: string };
}

export interface CallState {
  callState:
    | 'idle'
    | 'initiating'
    | 'ringing'
    | 'connecting'
    | 'connected'
    | 'ending'
    | 'ended'
    | 'error';
  callSessionId: string | null;
  roomName: string | null;
  liveKitToken: string | null;
  liveKitRoomUrl: string | null;
  translationEnabled: boolean;
  /** Why the service translates otherwise than it was asked to. */
  languageNotice: string | null;
  calleeLanguage: string | null;
  /** Answers whether it rings. */
  initiateCall(request: CallRequest): Promise<boolean>;
  resetCall(): void;
}

/** The call with one other person; "idle" while there is none, and no call can be placed yet. */
export const callStore = create<CallState>()(() => ({
  callState: 'idle',
  callSessionId: null,
  roomName: null,
  liveKitToken: null,
  liveKitRoomUrl: null,
  translationEnabled: false,
  languageNotice: null,
  calleeLanguage: null,
  initiateCall: async () => false,
  resetCall() {},
}));
