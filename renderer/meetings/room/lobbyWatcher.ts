/*
 * Keeps the list of people waiting at the door of one meeting and carries decisions about them to
 * the service. Socket notices and a timer only prompt a read; the list itself comes from
 * `getLobby`, is cleared of those already decided on, and goes through `change` to the `show`
 * callback. A decision takes the person off the list before the service answers, so reads and
 * decisions overlap, and `deciding`, `decidedAt` and `readCount` keep an old answer from bringing
 * somebody back. A watcher that was stopped shows nothing more and can't be started again.
 */
import i18next from 'i18next';
import { isWindowActive } from '../../core/helpers';
import { logger } from '../../core/log';
import { type LobbyEntry, MeetingErrorCodes, parseMeetingRef } from '../../core/meetings';
import { type WishOptions, wish } from '../../core/net';
import { showNotification } from '../../core/notices';
import { addListeners, type MessagingEvents, messagingSocketService } from '../../core/sockets';
import { MeetingsService } from '../../store';

export interface LobbyState {
  /** Without those whom somebody here has just decided on. */
  waiting: LobbyEntry[];
  /** By identity: their decision is on its way. */
  deciding: string[];
  /** What each person speaks who ever waited, by identity. */
  knownLanguages: ReadonlyMap<string, string>;
  lastError: LobbyError | null;
}

export interface LobbyError {
  code: string;
  displayName: string;
}

export const NOBODY_WAITING: LobbyState = {
  waiting: [],
  deciding: [],
  knownLanguages: new Map(),
  lastError: null,
};

const LOBBY_POLL_INTERVAL_MS = 10_000;
const LOBBY_DENY_UNDO_MS = 5000;

/** Follows who waits for a meeting, and carries out who is let in. */
export class LobbyWatcher {
  private state = NOBODY_WAITING;
  private isStopped = false;
  private isReading = false;
  private mustReadAgain = false;
  /** Reads are numbered: one that began before a decision still lists the person. */
  private readCount = 0;
  private readonly decidedAt = new Map<string, number>();
  /**
   * Never emptied, so a failed decision can still name somebody who is off the list by then.
   */
  private readonly names = new Map<string, string>();
  private present = new Set<string>();

  constructor(
    private readonly meetingId: string,
    private readonly show: (state: LobbyState) => void,
  ) {}

  /** Answers how to stop. */
  watch(): () => void {
    logger.general.log('[Lobby] Vigilando la puerta de', this.meetingId);
    const removeListeners = addListeners<MessagingEvents>(messagingSocketService, {
      meeting_lobby_waiting: (payload) => this.takeNotice(payload),
    });
    const timer = setInterval(() => this.read(), LOBBY_POLL_INTERVAL_MS);
    void this.read();
    return () => {
      this.isStopped = true;
      clearInterval(timer);
      removeListeners();
    };
  }

  /**
   * After a moment in which it can be taken back, for who is denied by mistake never learns of it; at
   * once when the window closes meanwhile.
   */
  async denySoon(identity: string): Promise<void> {
    const isThere = () =>
      this.state.waiting.some(({ participantIdentity }) => participantIdentity === identity);
    // Looks again when the quiet time is over: in those five seconds the person may have left or
    // been let in, and then there is nothing left to deny.
    const deny = async (options: WishOptions) => {
      if (isThere()) await this.decide(identity, false, options);
    };
    await wish(this.doorOf(identity), deny, { quietMs: LOBBY_DENY_UNDO_MS });
  }

  takeBackDenial(identity: string): void {
    // A wish under the same key takes the place of the denial that still waits, and this one does
    // nothing.
    void wish(this.doorOf(identity), async () => {});
  }

  async decide(identity: string, admit: boolean, options?: WishOptions): Promise<void> {
    const { deciding, waiting } = this.state;
    // A second press while the first is on its way is dropped, also when it asks for the opposite.
    if (deciding.includes(identity)) return;
    this.change({ deciding: [...deciding, identity], waiting: without(waiting, identity) });
    const { success, error = 'UNKNOWN' } = await this.send(identity, admit, options);
    // Somebody already decided on is no longer waiting, so this refusal counts as done. Without an
    // earlier decision noted here it is a failure like others.
    const isGoneAnyway = error === MeetingErrorCodes.NOT_WAITING && this.decidedAt.has(identity);
    const isDone = success || isGoneAnyway;
    // Reads up to this number began before the answer came and may still list the person. If read
    // 4 is running now, 4 is noted: its list is filtered, while read 5 drops the note and shows
    // the person again if the service still lists them.
    if (isDone) this.decidedAt.set(identity, this.readCount);
    this.change({ deciding: this.state.deciding.filter((one) => one !== identity) });
    if (isDone) return;
    logger.general.warn('[Lobby] No se pudo decidir:', error);
    const displayName = this.names.get(identity) ?? identity;
    this.change({ lastError: { code: error, displayName } });
    // Brings back who still waits.
    void this.read();
  }

  dismissError(): void {
    this.change({ lastError: null });
  }

  private doorOf(identity: string): string {
    return `${identity} at the door of ${this.meetingId}`;
  }

  /**
   * Turns a throw into a failed answer, so that `decide` goes on and takes the person out of
   * `deciding`; the missing code becomes 'UNKNOWN' there.
   */
  private async send(identity: string, admit: boolean, options?: WishOptions) {
    try {
      const { meetingId } = this;
      return await MeetingsService.getInstance().admitGuest(meetingId, identity, admit, options);
    } catch (error) {
      logger.general.error('[Lobby] La decisión no llegó a salir:', error);
      return { success: false, error: undefined };
    }
  }

  private takeNotice(payload: unknown): void {
    const id = parseMeetingRef(payload)?.meetingId;
    if (id !== this.meetingId) {
      const reason = id ? `es de ${id}, no de ${this.meetingId}` : 'sin meeting_id reconocible';
      logger.general.warn('[Lobby] Aviso descartado:', reason);
      return;
    }
    logger.general.log('[Lobby] Alguien en la puerta de', id);
    void this.read();
  }

  /** One at a time; who asks meanwhile gets one more. */
  private async read(): Promise<void> {
    if (this.isReading) {
      this.mustReadAgain = true;
      return;
    }
    this.isReading = true;
    this.readCount += 1;
    const number = this.readCount;
    try {
      const { data, error } = await MeetingsService.getInstance().getLobby(this.meetingId);
      if (data && !this.isStopped) this.take(this.withoutDecided(data, number));
      else if (!data) logger.general.warn('[Lobby] No se pudo leer la cola:', error);
    } catch (error) {
      logger.general.warn('[Lobby] No se pudo leer la cola:', error);
    }
    // Reached after a failed read too, or no later read would ever start. Three requests during
    // one read set the same flag and lead to one more read, not three.
    this.isReading = false;
    const mustReadAgain = this.mustReadAgain && !this.isStopped;
    this.mustReadAgain = false;
    if (mustReadAgain) void this.read();
  }

  private withoutDecided(list: LobbyEntry[], number: number): LobbyEntry[] {
    for (const [identity, decidedAt] of this.decidedAt) {
      if (decidedAt < number) this.decidedAt.delete(identity);
    }
    // Both tests are needed: `deciding` covers a decision without an answer, `decidedAt` one that
    // was answered after this read began.
    return list.filter(
      ({ participantIdentity: identity }) =>
        !this.state.deciding.includes(identity) && !this.decidedAt.has(identity),
    );
  }

  private take(waiting: LobbyEntry[]): void {
    // Compared with the list taken last, so nobody is announced again at each read.
    const newcomers = waiting.filter(
      ({ participantIdentity }) => !this.present.has(participantIdentity),
    );
    this.present = new Set(waiting.map(({ participantIdentity }) => participantIdentity));
    // Copied, because the first map belongs to the shared `NOBODY_WAITING` and would otherwise
    // carry languages into the next watcher.
    const knownLanguages = new Map(this.state.knownLanguages);
    for (const { participantIdentity, displayName, spokenLanguage } of waiting) {
      this.names.set(participantIdentity, displayName);
      if (spokenLanguage) knownLanguages.set(participantIdentity, spokenLanguage);
    }
    this.change({ waiting, knownLanguages });
    announce(newcomers);
    const names = waiting.map(({ displayName }) => displayName).join(', ');
    logger.general.log(`[Lobby] En la puerta: ${waiting.length}${names && ` (${names})`}`);
  }

  private change(changes: Partial<LobbyState>): void {
    this.state = { ...this.state, ...changes };
    if (!this.isStopped) this.show(this.state);
  }
}

/** For who looks elsewhere while people arrive. */
function announce(newcomers: LobbyEntry[]): void {
  const [first] = newcomers;
  if (!first || isWindowActive()) return;
  const title =
    newcomers.length === 1
      ? first.displayName
      : i18next.t('meetings.lobby.title', { count: newcomers.length });
  const body = i18next.t('meetings.lobby.notificationBody');
  void showNotification({ title, body });
}

function without(list: LobbyEntry[], identity: string): LobbyEntry[] {
  return list.filter(({ participantIdentity }) => participantIdentity !== identity);
}
