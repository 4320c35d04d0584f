/**
 * What travels over the calls socket. Payloads are passed on as they came, so any field may be
 * missing: whoever listens checks what it needs. Times are in milliseconds since the epoch.
 */

interface IncomingCall {
  call_session_id: string;
  caller_id: string;
  caller_username: string;
  caller_language: string;
  caller_voice_gender: string;
  callee_language: string;
  room_name: string;
  translation_enabled: boolean;
  /** "video" for a video call; so does `video_enabled`, also as 1, "true" or "1". */
  call_type: string;
  video_enabled: boolean | number | string;
  /** "phone_number" for a call to one of the person's phone numbers; then the next three are there. */
  kind: string;
  caller: { phone: string };
  line: { id: number | string; number: string };
  languages: { caller: string; you: string };
}

/** The callee can join the media room at once. */
interface DirectCall extends IncomingCall {
  caller_name: string;
  callee_token: string;
  livekit_url: string;
}

interface AnsweredCall {
  call_session_id: string;
  callee_id: string;
  callee_username: string;
  callee_language: string;
  room_name: string;
  translation_enabled: boolean;
  caller_token: string;
  livekit_url: string;
}

interface EndedCall {
  call_session_id: string;
  ended_by_username: string;
  /** "session_closed", "timeout" or "drain_timeout". */
  reason: string;
}

interface StoppedTranslation {
  call_session_id: string;
  reason: string;
}

/** One thing under several names: the first one present counts. */
interface UserStatus {
  odooId: string;
  odoo_id: string;
  userId: string;
  user_id: string;
  username: string;
  isOnline: boolean;
  is_online: boolean;
  /** False: the person is there but looks at something else, which counts as offline. */
  active: boolean;
}

interface OnlineUser {
  id: string;
  odooId: string;
  odoo_id: string;
  odoo_user_id: string;
  userId: string;
  user_id: string;
  username: string;
  active: boolean;
}

interface PhoneCallStatus {
  room: string;
  status: 'ringing' | 'active' | 'not_answered' | 'failed' | 'ended';
  reason: string;
  sides: {
    you: { language: string; state: 'connecting' | 'in' | 'away' };
    phone: { language: string; state: 'ringing' | 'talking' | 'gone' };
  };
}

/** What comes over both sockets. */
export interface SharedServerEvents {
  call_translation_stopped: Partial<StoppedTranslation>;
  'phone_call.status': Partial<PhoneCallStatus>;
  'phone_number.notice': { type?: string; phone_number_id?: number };
  group_call_started: {
    group_id?: string;
    call_session_id?: string;
    started_by_user_id?: string;
    started_by_username?: string;
  };
  group_call_participant_joined: {
    group_id?: string;
    call_session_id?: string;
    odoo_id?: string;
    user_id?: string;
    odoo_username?: string;
    username?: string;
    avatar_url?: string | null;
    active_participants_count?: number;
  };
  group_call_participant_left: {
    group_id?: string;
    odoo_id?: string;
    user_id?: string;
    odoo_username?: string;
    username?: string;
    active_participants_count?: number;
  };
  group_call_ended: { group_id?: string; call_session_id?: string; reason?: string };
}

export interface CallServerEvents extends SharedServerEvents {
  incoming_call: Partial<IncomingCall>;
  incoming_video_call: Partial<IncomingCall>;
  incoming_call_direct: Partial<DirectCall>;
  call_ringing: unknown;
  call_answered: Partial<AnsweredCall>;
  call_rejected: { call_session_id?: string; reason?: string };
  call_ended: Partial<EndedCall>;
  video_call_ended: Partial<EndedCall>;
  /** Ends a call that is still being set up. */
  call_error: { message?: string };
  translation_bot_ready: { call_session_id?: string };
  translation_bot_error: { call_session_id?: string; error?: string };
  translation_text: {
    call_session_id?: string;
    text?: string;
    language?: string;
    source_language?: string;
    source_user?: string;
    timestamp?: number;
  };
  remote_user_speaking: { call_session_id?: string; is_speaking?: boolean };
  user_status_changed: Partial<UserStatus>;
  online_users_list: { users?: Partial<OnlineUser>[] };
  user_blocked: { user_id?: string };
  user_unblocked: { user_id?: string };
  /** A transcription job, as the jobs' API gives it. */
  job_updated: { id?: number; state?: string; [field: string]: unknown };
}

interface CallLocalEvents {
  /** On each connection, also after a break. */
  connect: undefined;
  disconnect: undefined;
  /** The service refused the session for good. */
  connect_error: Error;
  /** The service went away for a while and took the person's call with it. */
  server_draining_call_ended: undefined;
}

export type CallEvents = CallServerEvents & CallLocalEvents;

export interface Presence {
  isOnline: boolean;
  active?: boolean;
}

/** Dropped while the socket is down. */
export interface CallClientEvents {
  user_status_update: Presence;
  user_speaking: { call_session_id: string; is_speaking: boolean };
  /** Answered by `online_users_list`. */
  get_online_users: Record<string, never>;
}
