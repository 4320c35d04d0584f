import { apiClient, asList, asRecord, readText } from '../../core/net';
import { isSwitchedOn } from './acceptAnswer';
import { type CallAnswer, reportFailure, WHILE_EXPECTED } from './callService';
import { sayLastWord, settleLastWord } from './lastWords';

const IS_CODE = /^[A-Z\d_]+$/;
/** Somebody waits for the answer, or a call rings on until it comes. */
const BRIEFLY = { timeout: 3000, retry: false } as const;

export interface GroupCallToJoin {
  groupId: string;
  translationEnabled?: boolean;
  voiceFingerprintId?: string;
}

/** How the person gets into the room of a group's call. */
export interface JoinedGroupCall {
  callSessionId: string;
  roomName: string;
  liveKitToken: string;
  liveKitRoomUrl: string;
  /** This join started the call. */
  isNewCall: boolean;
  translationEnabled: boolean;
  /** The others, as the service lists them. */
  activeParticipants: unknown[];
}

export interface LeftGroupCall {
  /** For everybody: the person had started it, or was the last one. */
  callEnded: boolean;
  activeParticipantsCount: number;
}

/** A group has one call at a time, which its members join and leave as they like. Nothing here rejects. */
export class GroupCallService {
  private static readonly instance = new GroupCallService();

  static getInstance(): GroupCallService {
    return GroupCallService.instance;
  }

  async joinGroupCall(call: GroupCallToJoin): Promise<CallAnswer<JoinedGroupCall>> {
    const wishes = {
      group_id: call.groupId,
      translation_enabled: call.translationEnabled ?? true,
      voice_fingerprint_id: call.voiceFingerprintId,
    };
    const result = await apiClient.post('/calls/group/join', wishes, WHILE_EXPECTED);
    const body = asRecord(result.data);
    if (!result.success || body.success === false) {
      const words = readText(body, 'message', 'error') ?? '';
      const failure = reportFailure('entrar en la llamada grupal', result);
      // People read it: neither a code nor what the engine says of the network.
      return { ...failure, error: IS_CODE.test(words) ? '' : words };
    }
    const session = asRecord(body.call_session);
    const isTranslated = body.translation_enabled ?? session.translation_enabled;
    const callSessionId = readText(session, 'id') ?? readText(body, 'call_session_id') ?? '';
    settleLastWord(callSessionId);
    return {
      success: true,
      data: {
        callSessionId,
        roomName: readText(body, 'room_name') ?? '',
        liveKitToken: readText(body, 'caller_token', 'livekit_token') ?? '',
        liveKitRoomUrl: readText(body, 'livekit_url') ?? '',
        isNewCall:
          typeof body.is_new_call === 'boolean'
            ? body.is_new_call
            : body.active_participants_count === 0,
        translationEnabled: isSwitchedOn(isTranslated),
        activeParticipants: asList(body.active_participants),
      },
    };
  }

  async leaveGroupCall({
    callSessionId,
  }: {
    callSessionId: string;
  }): Promise<CallAnswer<LeftGroupCall>> {
    const body = { call_session_id: callSessionId };
    const result = await sayLastWord({ path: '/calls/group/leave', body });
    if (!result.success) return reportFailure('salir de la llamada grupal', result);
    const { call_ended, active_participants_count: count } = asRecord(result.data);
    return {
      success: true,
      data: { callEnded: call_ended === true, activeParticipantsCount: Number(count) || 0 },
    };
  }

  async getGroupCallStatus(id: string): Promise<CallAnswer<unknown>> {
    const path = `/calls/group/${encodeURIComponent(id)}/status`;
    const result = await apiClient.get(path, BRIEFLY);
    if (!result.success) return reportFailure('preguntar por la llamada grupal', result);
    return { success: true, data: result.data };
  }

  /** False also when the service doesn't tell. */
  async isOver(id: string): Promise<boolean> {
    const status = await this.getGroupCallStatus(id);
    return !status.success && status.status === 404;
  }

  /** Empty when they can't be read. */
  async getActiveParticipants(id: string): Promise<unknown[]> {
    const path = `/calls/group/${encodeURIComponent(id)}/participants`;
    const result = await apiClient.get(path, BRIEFLY);
    return result.success ? asList(asRecord(result.data).participants) : [];
  }
}

export const groupCallService = GroupCallService.getInstance();
