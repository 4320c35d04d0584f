import { logger, urlTemplate } from '../log';
import { meetingBlockReason } from '../meetingBlockReason';
import { apiClient, asRecords, finiteNumber, GOODBYE, type WishOptions } from '../net';
import { setSocketGuestToken } from '../session/tokenSlot';
import { GuestCredentialStore } from './guestPasses';
import { MeetingErrorCodes } from './meetingErrorCodes';
import type { LobbyEntry, MeetingJoin, MeetingRecord } from './meetingRecords';
import type {
  GuestJoinRequest,
  InvitationFailure,
  MeetingDraft,
  MeetingJoinRequest,
  MeetingLanguages,
  MeetingRange,
  MeetingsAdapter,
  MeetingsResult,
} from './meetingsAdapter';
import { askFor, readMeetingsAnswer, requireAnswerMember, tell } from './meetingsAnswer';
import {
  type MeetingRole,
  type MeetingRsvp,
  parseMeetingControl,
  roleToWire,
  rsvpToWire,
} from './meetingValues';
import {
  toLobbyEntry,
  toMeetingJoin,
  toMeetingParticipantRecord,
  toMeetingPublicInfo,
  toMeetingRecord,
  toSubtitlesPolicy,
  type WireObject,
} from './toMeetingRecords';

const MEETINGS = '/scheduled-meetings';
/** A lost answer must not lead to a second meeting, or to a second letter to those invited. */
const ONCE = { retry: false } as const;
/** A 401 is about this meeting, not about the session. */
const ABOUT_THE_MEETING = { on401: 'resource' } as const;
const WITHOUT_ACCOUNT = { ...ABOUT_THE_MEETING, requireAuth: false } as const;

/** The service's meetings. No operation throws for a request that fails or is refused. */
export class MeetingsApi implements MeetingsAdapter {
  readonly kind = 'api';

  async createMeeting(
    draft: MeetingDraft,
  ): Promise<MeetingsResult<MeetingRecord> & { correosSinEnviar?: boolean }> {
    let correosSinEnviar = false;
    const body = {
      ...toWireDraft(draft),
      require_passcode: draft.requirePasscode,
      invite_users: draft.participantUserIds,
      invite_emails: draft.participantEmails,
    };
    const created = await askFor(apiClient.post(MEETINGS, body, ONCE), (payload) => {
      warnIgnoredFields('POST', MEETINGS, payload);
      if (payload.emails_sent === false) {
        const reason = payload.emails_warning;
        logger.general.warn(
          '[Meetings] El servidor no va a mandar las invitaciones por correo:',
          reason,
        );
        correosSinEnviar = true;
      }
      return readMeeting(payload);
    });
    if (!created.data) return created;
    // The people of the meeting come with a read only, and its passcode only now.
    const { data: complete } = await this.getMeeting(created.data.id);
    const data = complete ? { ...complete, passcode: created.data.passcode } : created.data;
    return { success: true, data, correosSinEnviar };
  }

  createInstantMeeting(
    title: string,
    { spokenLanguage, listenLanguage }: MeetingLanguages = {},
  ): Promise<MeetingsResult<{ meeting: MeetingRecord; join: MeetingJoin }>> {
    const body = {
      title,
      lobby_enabled: false,
      spoken_language: spokenLanguage,
      listen_language: listenLanguage,
    };
    return askFor(apiClient.post(`${MEETINGS}/instant`, body, ONCE), (payload) => {
      const meeting = readMeeting(payload);
      const join = readJoin(payload);
      return meeting && join && { meeting, join };
    });
  }

  listMeetings({
    from,
    to,
    includeCancelled,
  }: MeetingRange): Promise<MeetingsResult<MeetingRecord[]>> {
    const query = new URLSearchParams();
    if (from !== undefined) query.set('from', String(from));
    if (to !== undefined) query.set('to', String(to));
    if (includeCancelled === false) {
      query.set('include_cancelled', 'false');
      query.set('exclude_cancelled', 'true');
    }
    const path = query.size > 0 ? `${MEETINGS}?${query}` : MEETINGS;
    return askFor(apiClient.get(path), ({ meetings }) => {
      const records = asRecords(meetings).map((meeting) => toMeetingRecord(meeting));
      // An older service sends them all the same.
      return includeCancelled === false
        ? records.filter(({ status }) => status !== 'cancelled')
        : records;
    });
  }

  getMeeting(id: string): Promise<MeetingsResult<MeetingRecord>> {
    return askFor(apiClient.get(pathOf(id)), (payload) => {
      const meeting = requireAnswerMember(payload, 'meeting');
      return meeting && toMeetingRecord(meeting, payload.participants);
    });
  }

  getActiveParticipants(id: string) {
    return askFor(apiClient.get(pathOf(id, 'participants')), ({ active_participants: people }) =>
      Array.isArray(people) ? asRecords(people).map(toMeetingParticipantRecord) : null,
    );
  }

  async updateMeeting(
    id: string,
    changes: Partial<MeetingDraft>,
    options?: WishOptions,
  ): Promise<MeetingsResult<MeetingRecord> & InvitationFailure> {
    const users = changes.participantUserIds ?? [];
    const emails = changes.participantEmails ?? [];
    const isInviting = users.length + emails.length > 0;
    const fields = toWireDraft(changes);
    const isOnlyInviting = isInviting && Object.values(fields).every((one) => one === undefined);
    // A service may refuse a change of nothing.
    const updated = isOnlyInviting
      ? await this.getMeeting(id)
      : await this.change(id, fields, options);
    // Those who may not change the meeting may still be allowed to invite.
    const invitation = isInviting ? await this.invite(id, users, emails) : undefined;
    if (!updated.success) return this.refusedUpdate(id, updated, invitation?.ok ?? false);
    if (!invitation) return updated;
    const invitacionRechazada = invitation.rechazado;
    const reread = await this.getMeeting(id);
    if (reread.data) return { ...reread, invitacionRechazada };
    // Who was read before the invitation says nothing about those invited.
    const data = updated.data && { ...updated.data, participants: [] };
    return { success: true, data, invitacionRechazada, isInvitationLost: !invitation.ok };
  }

  /** `rechazado` when the invited people don't want it. */
  async invite(
    id: string,
    users: string[],
    emails: string[],
  ): Promise<{ ok: boolean; rechazado?: boolean }> {
    if (users.length + emails.length === 0) return { ok: false };
    const body = {
      invite_users: users.length > 0 ? users : undefined,
      invite_emails: emails.length > 0 ? emails : undefined,
    };
    const result = await apiClient.post(pathOf(id, 'invite'), body, ONCE);
    const answer = readMeetingsAnswer(result);
    if (answer.success) return { ok: true };
    logger.general.warn('[MeetingsApi] No se pudo invitar:', answer.error);
    return { ok: false, rechazado: meetingBlockReason(answer) === 'invitacion' };
  }

  cancelMeeting(id: string): Promise<MeetingsResult> {
    return tell(apiClient.delete(pathOf(id)));
  }

  setRsvp(id: string, rsvp: MeetingRsvp, options?: WishOptions): Promise<MeetingsResult> {
    return tell(apiClient.post(pathOf(id, 'rsvp'), { response: rsvpToWire(rsvp) }, options));
  }

  getPublicInfo(joinCode: string) {
    const path = pathOf('by-code', joinCode, 'public');
    return askFor(apiClient.get(path, WITHOUT_ACCOUNT), (payload) =>
      toMeetingPublicInfo(joinCode, payload),
    );
  }

  joinMeeting(request: MeetingJoinRequest): Promise<MeetingsResult<MeetingJoin>> {
    const path = pathOf('by-code', request.joinCode, 'join');
    return askFor(apiClient.post(path, toWireJoin(request), ABOUT_THE_MEETING), readJoin);
  }

  /** The guest's pass is kept, so that they come back as the same person. */
  async guestJoinMeeting(request: GuestJoinRequest): Promise<MeetingsResult<MeetingJoin>> {
    const { joinCode, displayName } = request;
    const formerPass = GuestCredentialStore.guestPassFor(joinCode);
    const formerJwt = GuestCredentialStore.guestJwtFor(joinCode);
    const path = pathOf('by-code', joinCode, 'guest-join');
    const body = { display_name: displayName, ...toWireJoin(request), guest_jwt: formerJwt };
    const result = await askFor(apiClient.post(path, body, WITHOUT_ACCOUNT), readJoin);
    if (!result.data) return result;
    const { guestJwt = '', guestJwtExpiresAt, participantIdentity } = result.data;
    GuestCredentialStore.saveGuestPass(
      joinCode,
      guestJwt,
      participantIdentity,
      guestJwtExpiresAt,
      displayName,
    );
    setSocketGuestToken(guestJwt);
    if (formerJwt && !GuestCredentialStore.isSameGuest(formerPass, participantIdentity)) {
      logger.general.log(
        `[Reuniones] El invitado vuelve como alguien nuevo en ${joinCode}: el pase ya no valía`,
      );
    }
    return result;
  }

  setListenLanguage(
    joinCode: string,
    language: string,
    options?: WishOptions,
  ): Promise<MeetingsResult> {
    const query = new URLSearchParams({ code: joinCode, listen_language: language });
    return tell(apiClient.get(`${MEETINGS}/token?${query}`, options));
  }

  declareLanguage(
    id: string,
    language: string,
    gender?: string,
    options?: WishOptions,
  ): Promise<MeetingsResult> {
    return tell(apiClient.post(pathOf(id, 'declare-language'), { language, gender }, options));
  }

  setMyTranslation(
    id: string,
    enabled: boolean,
    choice: { language?: string; gender?: string } = {},
  ): Promise<MeetingsResult> {
    const { language, gender } = enabled ? choice : {};
    const body = { enabled, language: language || undefined, gender: gender || undefined };
    return tell(apiClient.post(pathOf(id, 'translation'), body, ONCE));
  }

  setGuestLanguage(
    id: string,
    participantId: string,
    language: string,
    displayName?: string,
  ): Promise<MeetingsResult> {
    const body = { participant_id: participantId, language, display_name: displayName };
    return tell(apiClient.post(pathOf(id, 'guest-language'), body, ONCE));
  }

  setParticipantPermissions(
    id: string,
    participantId: string,
    { chat, files }: { chat?: boolean; files?: boolean },
  ): Promise<MeetingsResult> {
    const body = { participant_id: participantId, chat, files };
    return tell(apiClient.post(pathOf(id, 'participant-permissions'), body, ONCE));
  }

  setParticipantRole(
    id: string,
    participantId: string,
    role: MeetingRole,
  ): Promise<MeetingsResult> {
    const body = { participant_id: participantId, role: roleToWire(role) };
    return tell(apiClient.post(pathOf(id, 'participant-role'), body, ONCE));
  }

  leaveMeeting(id: string): Promise<MeetingsResult> {
    setSocketGuestToken();
    return tell(apiClient.post(pathOf(id, 'leave'), {}, GOODBYE));
  }

  getSubtitles(id: string) {
    return askFor(apiClient.get(pathOf(id, 'subtitles')), toSubtitlesPolicy);
  }

  setSubtitles(id: string, enabled: boolean, options?: WishOptions) {
    return askFor(apiClient.post(pathOf(id, 'subtitles'), { enabled }, options), toSubtitlesPolicy);
  }

  async regeneratePasscode(id: string): Promise<MeetingsResult<string> & { madeAt?: number }> {
    const path = pathOf(id, 'regenerate-passcode');
    let madeAt: number | undefined;
    const result = await askFor<string>(apiClient.post(path, {}), (payload) => {
      madeAt = finiteNumber(payload.passcode_made_at);
      return payload.passcode;
    });
    return { ...result, madeAt };
  }

  endMeeting(id: string): Promise<MeetingsResult> {
    return tell(apiClient.post(pathOf(id, 'end'), {}));
  }

  getLobby(id: string): Promise<MeetingsResult<LobbyEntry[]>> {
    return askFor(apiClient.get(pathOf(id, 'lobby')), (payload) => {
      const waiting = Array.isArray(payload) ? payload : payload.waiting;
      if (Array.isArray(waiting)) return asRecords(waiting).map(toLobbyEntry);
      const names = Object.keys(payload);
      logger.general.warn(
        '[MeetingsApiAdapter] La cola no viene como se espera. Claves:',
        names.join(', '),
      );
      return [];
    });
  }

  async admitGuest(
    id: string,
    identity: string,
    admit: boolean,
    options?: WishOptions,
  ): Promise<MeetingsResult> {
    const request = apiClient.post(pathOf(id, 'lobby', identity, 'admit'), { admit }, options);
    const result = await tell(request);
    // The decision was carried out before, and only the answer got lost.
    const isDone = result.error === MeetingErrorCodes.NOT_WAITING && (await request).isRepeated;
    return isDone ? { success: true } : result;
  }

  private change(
    id: string,
    fields: WireObject,
    options?: WishOptions,
  ): Promise<MeetingsResult<MeetingRecord>> {
    return askFor(apiClient.patch(pathOf(id), fields, options), (payload) => {
      warnIgnoredFields('PATCH', pathOf(id), payload);
      const meeting = requireAnswerMember(payload, 'meeting');
      return meeting && toMeetingRecord(meeting);
    });
  }

  /** Tells a meeting that is gone from one that this person may not change. */
  private async refusedUpdate(
    id: string,
    refusal: MeetingsResult<MeetingRecord>,
    isInvited: boolean,
  ): Promise<MeetingsResult<MeetingRecord>> {
    if (isInvited) return { success: false, error: MeetingErrorCodes.ONLY_INVITED };
    if (refusal.error !== MeetingErrorCodes.NOT_FOUND) return refusal;
    const isThere = (await this.getMeeting(id)).success;
    return isThere ? { ...refusal, error: MeetingErrorCodes.NOT_UPDATED } : refusal;
  }
}

function pathOf(...parts: string[]): string {
  return [MEETINGS, ...parts.map(encodeURIComponent)].join('/');
}

/** What is not given stays as it is. */
function toWireDraft(draft: Partial<MeetingDraft>): WireObject {
  return {
    title: draft.title,
    description: draft.description,
    starts_at: draft.startsAt,
    ends_at: draft.endsAt,
    timezone: draft.timezone,
    lobby_enabled: draft.lobbyEnabled,
    translation_control: parseMeetingControl(draft.translationControl),
    guest_language_control: parseMeetingControl(draft.guestLanguageControl),
    chat_control: parseMeetingControl(draft.chatControl),
    files_control: parseMeetingControl(draft.filesControl),
    guests_allowed: draft.guestsAllowed,
    translation_enabled: draft.translationEnabled,
    transcription_enabled: draft.transcriptionEnabled,
  };
}

function toWireJoin(request: MeetingJoinRequest): WireObject {
  return {
    passcode: request.passcode,
    invite_token: request.inviteToken,
    spoken_language: request.spokenLanguage,
    listen_language: request.listenLanguage,
  };
}

function readMeeting(payload: WireObject): MeetingRecord | null {
  const meeting = requireAnswerMember(payload, 'meeting');
  return meeting && toMeetingRecord(meeting, undefined, payload.passcode);
}

function readJoin(payload: WireObject): MeetingJoin | null {
  const join = requireAnswerMember(payload, 'join');
  return join && toMeetingJoin(join);
}

function warnIgnoredFields(
  method: string,
  path: string,
  { ignored_fields: ignored }: WireObject,
): void {
  if (!Array.isArray(ignored) || ignored.length === 0) return;
  const request = `${method} ${urlTemplate(path)}`;
  logger.general.warn(`[MeetingsApi] ${request} ignoró campos: ${ignored.join(', ')}`);
}
