/*
 * Creates a translation session at the service and, if both people take part through this page,
 * brings each into the media room with a connection of their own. startSession asks for the
 * session, joins the two rooms one after the other and undoes everything if a step fails;
 * createSessionOnly stops after the first step. Both record the session in the shared state, which
 * is what endSession later uses to close it at the service. Listeners get the whole new state
 * after an update.
 */
import i18next from 'i18next';
import { logger } from '../../core/log';
import { apiClient, asRecord, readText, requestService, safeJsonParse } from '../../core/net';
import type { VoiceGender } from '../../core/ui';
import { tellDeviceTrouble } from '../../rooms';
import { callService, otherCallText } from '../api';
import { ownMicrophone, PersonRoom } from './personRoom';

export interface LocalTranslationState {
  /** This and all below but `session` only while both people are in the room through this page. */
  isConnecting: boolean;
  /**
   * Turns true only after both rooms have been joined, so a loss before that is treated as a
   * failed start.
   */
  isConnected: boolean;
  error: string | null;
  session: SessionRecord | null;
  participant1Speaking: boolean;
  participant2Speaking: boolean;
}

export interface SessionRecord {
  id: string;
  roomName: string;
  status?: string;
  createdAt?: string;
}

export interface LocalTranslationSessionData {
  sessionId: string;
  roomName: string;
  livekitUrl: string;
  participant1Token: string;
  participant2Token: string;
}

export interface Speaker {
  language: string;
  /** Of their translated voice. */
  voiceGender: VoiceGender;
  voiceFingerprintId?: string;
}

/** Somebody who takes part through this page. */
export interface SpeakerHere extends Speaker {
  deviceId: string;
  outputDeviceId: string;
}

/**
 * A failure comes back as a value with a text fit to show; callers needn't catch anything.
 */
export type CreatedSession =
  { success: true; data: LocalTranslationSessionData } | { success: false; error: string };

type Pair<Value> = readonly [Value, Value];

/**
 * Shared as the starting and the ended state. It is never changed in place, because update always
 * builds a new object.
 */
const NO_SESSION: LocalTranslationState = {
  isConnecting: false,
  isConnected: false,
  error: null,
  session: null,
  participant1Speaking: false,
  participant2Speaking: false,
};

/** Two people at one computer in one media room, each with a pass of their own. */
export class LocalTranslationSession {
  private state = NO_SESSION;
  /**
   * Person 1 at index 0, person 2 at index 1. Empty when nobody takes part through this page.
   */
  private rooms: PersonRoom[] = [];
  private readonly stateCallbacks = new Set<(state: LocalTranslationState) => void>();

  getState = (): LocalTranslationState => this.state;

  onStateChange = (listener: (state: LocalTranslationState) => void): (() => void) => {
    this.stateCallbacks.add(listener);
    return () => this.stateCallbacks.delete(listener);
  };

  /** For people who take part through windows of their own. */
  async createSessionOnly(speakers: Pair<Speaker>): Promise<CreatedSession> {
    try {
      const data = this.takeSession(await requestSession(speakers));
      return { success: true, data };
    } catch (error) {
      logger.livekit.error('[LocalTranslation] No se pudo crear la sesión:', error);
      return { success: false, error: messageOf(error) };
    }
  }

  /** Both take part through this page. Answers whether they do. */
  async startSession(speakers: Pair<SpeakerHere>): Promise<boolean> {
    // Checked and then set without an await in between, so a second call that comes while the
    // first is still asking for a session is turned away.
    if (this.state.isConnecting || this.state.isConnected) {
      logger.livekit.warn('[LocalTranslation] Ya hay una sesión activa o conectando');
      return false;
    }
    this.update({ isConnecting: true, error: null });
    try {
      let answer = await requestSession(speakers);
      // The service may refuse because of another call. That call is ended and the request
      // repeated once; if it can't be ended, the first refusal stands and takeSession throws it.
      if (otherCallText(answer.error)) {
        const { success } = await callService.endActiveCall();
        if (success) answer = await requestSession(speakers);
      }
      const data = this.takeSession(answer);
      // A false answer is turned into an error, so that a failed join takes the same way out as a
      // refused session.
      if (!(await this.connectBothParticipants(data, speakers))) {
        throw new Error('Error conectando a LiveKit');
      }
      this.update({ isConnecting: false, isConnected: true });
      return true;
    } catch (error) {
      // First the end, then the error: endSession resets the whole state, and an error set before
      // it would be wiped.
      await this.endSession();
      this.update({ error: messageOf(error) });
      return false;
    }
  }

  /**
   * An arrow field, so it can be handed on without its object. With no room for that person it
   * does nothing.
   */
  toggleMicrophone = async (participantNumber: 1 | 2): Promise<void> => {
    this.rooms[participantNumber - 1]?.devices.press('microphone');
  };

  /**
   * Tells what the person wants, as kept by the room's devices, and false when there is no room.
   */
  isMicrophoneEnabled = (participantNumber: 1 | 2): boolean =>
    this.rooms[participantNumber - 1]?.devices.getWishes().microphone ?? false;

  /** Never fails: without the service the session still ends here. */
  endSession = async ({ withPage = false } = {}): Promise<void> => {
    // Session and rooms are taken out before the reset clears them. A second call then finds
    // neither and has nothing to end twice.
    const { session } = this.state;
    const rooms = this.rooms;
    this.rooms = [];
    this.update(NO_SESSION);
    await Promise.all([
      session && endAtService(session, withPage),
      ...rooms.map((room) => room.leave()),
    ]);
  };

  private async connectBothParticipants(
    { livekitUrl, participant1Token, participant2Token }: LocalTranslationSessionData,
    speakers: Pair<SpeakerHere>,
  ): Promise<boolean> {
    // In the order of speakers, since each person finds their pass by index.
    const tokens = [participant1Token, participant2Token];
    const rooms = speakers.map(
      ({ language, deviceId, outputDeviceId }, index) =>
        new PersonRoom(
          {
            livekitUrl,
            token: tokens[index] ?? '',
            language,
            inputDeviceId: deviceId,
            outputDeviceId,
          },
          ownMicrophone({ inputDeviceId: deviceId }, () =>
            tellDeviceTrouble({ kind: 'microphone', isAnswer: false }),
          ),
          {
            activeSpeakersChanged: (people) => {
              // Each room is joined with one person's pass, so its local participant is that
              // person. Index 0 sets participant1Speaking, index 1 participant2Speaking.
              const isSpeaking = people.some(({ isLocal }) => isLocal);
              this.update({ [`participant${index + 1}Speaking`]: isSpeaking });
            },
            disconnected: () => void this.handleDisconnection(),
          },
        ),
    );
    // Stored before anybody joins, so that endSession also leaves the first room when the second
    // can't be entered.
    this.rooms = rooms;
    try {
      for (const room of rooms) {
        if (!(await room.join())) return false;
      }
      return true;
    } catch (error) {
      logger.livekit.error('[LocalTranslation] No se pudo entrar en la sala:', error);
      return false;
    }
  }

  private async handleDisconnection(): Promise<void> {
    // While people are still joining, startSession cleans up itself. After a loss, endSession
    // clears isConnected before it waits, so the same news from the other room stops here and the
    // session is ended once.
    if (!this.state.isConnected) return;
    logger.livekit.warn('[LocalTranslation] Conexión perdida');
    await this.endSession();
    this.update({ error: i18next.t('localTranslation.statusDisconnected') });
  }

  private takeSession({ ok, error, session, data }: SessionAnswer) {
    // Words about another call are used in any case, other words only from an answer that was ok.
    // A failed answer with some other error therefore leaves the message empty, and messageOf
    // falls back to the translated text.
    const words = otherCallText(error) ?? (ok ? error : undefined);
    if (!session || !data) throw new SessionRefusal(words);
    // Whoever waits for the session learns of it from the answer.
    this.state = { ...this.state, session };
    return data;
  }

  private update(changes: Partial<LocalTranslationState>): void {
    this.state = { ...this.state, ...changes };
    for (const tell of this.stateCallbacks) tell(this.state);
  }
}

export const localTranslationSession = new LocalTranslationSession();

/**
 * Session and data come together or not at all.
 */
interface SessionAnswer {
  ok: boolean;
  error?: string;
  session?: SessionRecord;
  data?: LocalTranslationSessionData;
}

async function requestSession([one, two]: Pair<Speaker>): Promise<SessionAnswer> {
  const answer = await requestService('/calls/local-translation', {
    method: 'POST',
    body: {
      participant1_language: one.language,
      participant1_voice_gender: one.voiceGender,
      participant1_fingerprint_id: one.voiceFingerprintId ?? null,
      participant2_language: two.language,
      participant2_voice_gender: two.voiceGender,
      participant2_fingerprint_id: two.voiceFingerprintId ?? null,
    },
  });
  const { ok } = answer;
  const body = asRecord(safeJsonParse(await answer.text()));
  const session = asRecord(body.session);
  const sessionId = readText(session, 'id');
  const roomName = readText(session, 'room_name') ?? '';
  const livekitUrl = readText(body, 'livekit_url');
  const participant1Token = readText(asRecord(body.participant1), 'token');
  const participant2Token = readText(asRecord(body.participant2), 'token');
  const error = readText(body, 'error');
  // Without an id there is nothing that could be ended, so only the error goes back.
  if (!ok || body.success === false || !sessionId) return { ok, error };
  const record = {
    id: sessionId,
    roomName,
    status: readText(session, 'status'),
    createdAt: readText(session, 'created_at'),
  };
  // The session exists at the service but can't be joined without the address and both passes. It
  // is ended at once, or it would stay open with nobody in it.
  if (!livekitUrl || !participant1Token || !participant2Token) {
    await endAtService(record);
    return { ok, error };
  }
  const data = { sessionId, roomName, livekitUrl, participant1Token, participant2Token };
  return { ok, session: record, data };
}

async function endAtService({ id }: SessionRecord, withPage = false): Promise<void> {
  const path = '/calls/local-translation/end';
  const body = { session_id: id };
  if (!withPage) await apiClient.post(path, body);
  // It outlives the page, but nobody is there to send it again.
  else await requestService(path, { method: 'POST', body, keepalive: true }).catch(() => {});
}

/** Its message is the service's own words, if it has any. */
class SessionRefusal extends Error {}

/**
 * Other errors, such as a failed join, show the general text; their own message isn't meant for
 * the person.
 */
function messageOf(error: unknown): string {
  return (
    (error instanceof SessionRefusal && error.message) ||
    i18next.t('localTranslation.sessionFailed')
  );
}
