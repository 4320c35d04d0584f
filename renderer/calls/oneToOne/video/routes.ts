interface CallSettings {
  translationEnabled: boolean;
  /** What this person speaks, and what the other one does. */
  sourceLanguage?: string;
  targetLanguage?: string;
  inputDeviceId?: string;
  outputDeviceId?: string;
}

/** A video call that was answered. */
export interface VideoCallRouteState extends CallSettings {
  callSessionId: string;
  roomName: string;
  token: string;
  livekitUrl: string;
  initialMicEnabled: boolean;
  initialCameraEnabled: boolean;
  otherUser: { id?: string; username: string; avatar?: string };
  callType?: 'incoming' | 'outgoing';
}

/** One that is still to be placed. */
export interface StartingVideoCallRouteState extends CallSettings {
  userId: string;
  username: string;
  avatarUrl?: string;
  callerVoiceGender?: string;
  /** This window had placed the call already, and comes back after a crash. */
  isReturn?: boolean;
}

/** What a screen was opened with; a window that was loaded anew knows nothing of it any more. */
export function readVideoCall(state: Partial<VideoCallRouteState> | null): VideoCallRouteState {
  return {
    callSessionId: '',
    roomName: '',
    token: '',
    livekitUrl: '',
    initialMicEnabled: true,
    initialCameraEnabled: true,
    otherUser: { username: '' },
    translationEnabled: false,
    ...state,
  };
}
