import type { CallWindowRecord } from '../../../bridge';

/** Which screen shows the call, and what it is handed; null for a kind of call that is unknown. */
export function callRouteOf(record: CallWindowRecord): { path: string; state: object } | null {
  const { inputDeviceId, outputDeviceId, sourceLanguage } = record;
  switch (record.type) {
    case 'audio':
      return {
        path: '/call',
        state: { ...wantedMedia(record), inputDeviceId, outputDeviceId, sourceLanguage },
      };
    case 'video':
      return record.callSessionId ? placedVideoCall(record) : videoCallToPlace(record);
    case 'group':
      return { path: '/group-call', state: groupCall(record) };
    default:
      return null;
  }
}

function placedVideoCall(record: CallWindowRecord) {
  const state = {
    callSessionId: record.callSessionId,
    roomName: record.roomName,
    token: record.liveKitToken,
    livekitUrl: record.liveKitRoomUrl,
    ...wantedMedia(record),
    otherUser: {
      id: record.remoteUserId || '',
      username: record.remoteUsername || '',
      avatar: record.remoteAvatarUrl,
    },
    ...languagesAndDevices(record),
    callType: record.callDirection,
  };
  return { path: '/video-call', state };
}

function videoCallToPlace(record: CallWindowRecord) {
  const state = {
    userId: record.remoteUserId,
    username: record.remoteUsername,
    avatarUrl: record.remoteAvatarUrl,
    ...languagesAndDevices(record),
    callerVoiceGender: record.callerVoiceGender ?? 'female',
    isReturn: record.isReturn,
  };
  return { path: '/starting-video-call', state };
}

function groupCall(record: CallWindowRecord) {
  const { groupId, groupName, callSessionId, callDirection } = record;
  const { translationEnabled, voiceFingerprintId, inputDeviceId, outputDeviceId } = record;
  return {
    groupId,
    groupName,
    callSessionId,
    callDirection,
    ...wantedMedia(record),
    translationEnabled,
    voiceFingerprintId,
    inputDeviceId,
    outputDeviceId,
  };
}

/** A page that comes back doesn't know what the person had switched off by then. */
function wantedMedia(record: CallWindowRecord) {
  const { initialMicEnabled = true, initialCameraEnabled = true, isReturn } = record;
  if (isReturn) return { initialMicEnabled: false, initialCameraEnabled: false };
  return { initialMicEnabled, initialCameraEnabled };
}

function languagesAndDevices(record: CallWindowRecord) {
  const { translationEnabled, sourceLanguage, targetLanguage } = record;
  const { inputDeviceId, outputDeviceId } = record;
  return { translationEnabled, sourceLanguage, targetLanguage, inputDeviceId, outputDeviceId };
}
