import type { CallData } from '../oneToOne/callStore';

/** How the call's own window gets into the room. Empty for a call that it places itself. */
export function wayIntoRoom(
  call: Pick<CallData, 'callSessionId' | 'roomName' | 'liveKitToken' | 'liveKitRoomUrl'>,
) {
  return {
    callSessionId: call.callSessionId ?? '',
    roomName: call.roomName ?? '',
    liveKitToken: call.liveKitToken ?? '',
    liveKitRoomUrl: call.liveKitRoomUrl ?? '',
  };
}

/**
 * What its own window is told of an audio call that was placed here. It listens in the languages that
 * the service confirmed, which may not be those that were asked for.
 */
export function placedCall(call: CallData) {
  return {
    ...wayIntoRoom(call),
    type: 'audio' as const,
    translationEnabled: call.translationEnabled,
    sourceLanguage: call.callerLanguage ?? '',
    targetLanguage: call.calleeLanguage ?? '',
  };
}

/** What its own window is told of a call that was answered here, whatever its kind. */
export function answeredCall(call: CallData, remoteAvatarUrl: string | undefined) {
  const callerId = call.callerId ?? '';
  const callerUsername = call.callerUsername ?? '';
  return {
    ...wayIntoRoom(call),
    callDirection: 'incoming',
    remoteUserId: callerId,
    remoteUsername: callerUsername,
    remoteAvatarUrl,
    callerId,
    callerUsername,
    callerLanguage: call.callerLanguage ?? '',
    calleeLanguage: call.calleeLanguage ?? '',
  };
}
