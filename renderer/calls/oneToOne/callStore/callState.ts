import type { PhoneLine } from '../../api';

export type CallPhase =
  | 'idle'
  | 'initiating'
  | 'ringing'
  | 'connecting'
  | 'connected'
  | 'ending'
  | 'ended'
  /** Left only by a new call or a reset. */
  | 'error';

export type ConnectionQuality = 'excellent' | 'good' | 'poor' | 'reconnecting' | 'disconnected';

/** Something that was said, translated. */
export interface CallSubtitle {
  text: string;
  language: string;
  sourceLanguage: string;
  sourceUser: string;
  timestamp: number;
}

/** The call with one other person, as this window knows it. */
export interface CallData {
  callState: CallPhase;
  callType: 'audio' | 'video' | null;
  /** Seen from this person. */
  callDirection: 'incoming' | 'outgoing' | null;
  callSessionId: string | null;
  roomName: string | null;
  callerId: string | null;
  callerUsername: string | null;
  callerLanguage: string | null;
  calleeId: string | null;
  calleeUsername: string | null;
  calleeLanguage: string | null;
  calleeName: string | null;
  /** Why the service translates otherwise than it was asked to. */
  languageNotice: string | null;
  remoteAvatarUrl: string | null;
  /** Of a call from an ordinary telephone. */
  phoneLine: PhoneLine | null;
  /** Let this side into the media room. */
  liveKitToken: string | null;
  liveKitRoomUrl: string | null;
  translationEnabled: boolean;
  translationBotReady: boolean;
  translationError: string | null;
  /** What the other person said last, and what this one did. Each stays for a moment. */
  currentSubtitle: CallSubtitle | null;
  mySubtitle: CallSubtitle | null;
  microphoneEnabled: boolean;
  cameraEnabled: boolean;
  isRemoteSpeaking: boolean;
  connectionQuality: ConnectionQuality;
  /** When it was placed or began to ring, in milliseconds. */
  callStartTime: number | null;
  callConnectedTime: number | null;
}

export const NO_CALL: CallData = {
  callState: 'idle',
  callType: null,
  callDirection: null,
  callSessionId: null,
  roomName: null,
  callerId: null,
  callerUsername: null,
  callerLanguage: null,
  calleeId: null,
  calleeUsername: null,
  calleeLanguage: null,
  calleeName: null,
  languageNotice: null,
  remoteAvatarUrl: null,
  phoneLine: null,
  liveKitToken: null,
  liveKitRoomUrl: null,
  translationEnabled: false,
  translationBotReady: false,
  translationError: null,
  currentSubtitle: null,
  mySubtitle: null,
  microphoneEnabled: true,
  cameraEnabled: true,
  isRemoteSpeaking: false,
  connectionQuality: 'good',
  callStartTime: null,
  callConnectedTime: null,
};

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
  voiceFingerprintId?: string;
  /** The languages that were proposed before the caller chose. */
  idiomasComoVenian?: { caller: string; callee: string };
}

export interface IncomingCall {
  callSessionId: string;
  callType: 'audio' | 'video';
  roomName: string | null;
  callerId: string;
  callerUsername: string | null;
  callerLanguage: string | null;
  calleeLanguage: string | null;
  translationEnabled: boolean;
  /** With them the call can be joined at once. */
  calleeToken?: string;
  livekitUrl?: string;
  phoneLine?: PhoneLine | null;
}

export interface CallActions {
  /** Places an audio call; answers whether it rings at the other side. */
  initiateCall(request: CallRequest): Promise<boolean>;
  /** Answers the call that rings here; false when it did not come about. */
  acceptCall(): Promise<boolean>;
  rejectCall(reason?: string): Promise<void>;
  endCall(reason?: string): Promise<void>;
  setIncomingCall(call: IncomingCall): void;
  setMicrophoneEnabled(on: boolean): void;
  setCameraEnabled(on: boolean): void;
  setConnectionQuality(quality: ConnectionQuality): void;
  resetCall(): void;
  /** Forgets an ended call after a while, unless another one has begun by then. */
  programarReinicio(delayMs: number): void;
  /** Takes up what has become of the call while this window did not listen. */
  catchUp(): Promise<void>;
  /** Rings for a call that waits for an answer, unless the window has another one. */
  askWhatRings(): Promise<void>;
  /**
   * Follows the service until the answer is called. Only the window that `rings` takes new calls: in
   * the call's own window they would take the place of the running one.
   */
  setupSocketListeners(options?: { rings: boolean }): () => void;
}

export type CallState = CallData & CallActions;
export type SetState = (change: Partial<CallState>) => void;
export type GetState = () => CallState;

/** For writing after a wait: whether the window still has the call that it had before. */
export function watchCall(get: GetState): () => boolean {
  const before = get().callSessionId;
  return () => isSameSession(get().callSessionId, before);
}

/** The service writes a session's id in different cases. */
export function isSameSession(
  one: string | null | undefined,
  other: string | null | undefined,
): boolean {
  return (one ?? '').toLowerCase() === (other ?? '').toLowerCase();
}
