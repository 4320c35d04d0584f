import type { CallWindowRecord } from '../../../bridge';
import type { PhoneLine } from '../api';
import { callStore, NO_CALL } from '../oneToOne/callStore';

/** An audio call, as the window that placed or answered it knew it. */
export interface AudioCallRecord extends CallWindowRecord {
  callDirection?: 'incoming' | 'outgoing';
  remoteUserId?: string;
  remoteUsername?: string;
  remoteAvatarUrl?: string;
  callerId?: string;
  callerUsername?: string;
  callerLanguage?: string;
  calleeLanguage?: string;
  phoneLine?: PhoneLine | null;
}

export function seedCallStore(record: AudioCallRecord): void {
  const isIncoming = record.callDirection === 'incoming';
  const [theirs, own] = [record.targetLanguage, record.sourceLanguage];
  callStore.setState({
    ...NO_CALL,
    // It was accepted before its window opened.
    callState: isIncoming ? 'connected' : 'ringing',
    callType: 'audio',
    callDirection: isIncoming ? 'incoming' : 'outgoing',
    callSessionId: record.callSessionId,
    roomName: record.roomName,
    liveKitToken: record.liveKitToken,
    liveKitRoomUrl: record.liveKitRoomUrl,
    callerId: isIncoming ? record.callerId || record.remoteUserId || null : null,
    callerUsername: isIncoming ? record.callerUsername || record.remoteUsername || null : null,
    calleeId: isIncoming ? null : (record.remoteUserId ?? null),
    calleeUsername: isIncoming ? null : (record.remoteUsername ?? null),
    callerLanguage: record.callerLanguage || (isIncoming ? theirs : own) || null,
    calleeLanguage: record.calleeLanguage || (isIncoming ? own : theirs) || null,
    remoteAvatarUrl: record.remoteAvatarUrl ?? null,
    translationEnabled: record.translationEnabled,
    phoneLine: record.phoneLine ?? null,
    callStartTime: Date.now(),
  });
}
