import i18next from 'i18next';
import type { ParticipantStatus, ParticipantWindowData } from '../../../bridge';
import { logger } from '../../core/log';
import { showNotification } from '../../core/notices';
import {
  createDeferredTimers,
  liveKitReconnectPolicy,
  type OwnDevices,
  type RoomEventCallbacks,
} from '../../rooms';
import { ownMicrophone, PersonRoom } from './personRoom';

type DisconnectReason = Parameters<RoomEventCallbacks['disconnected']>[0];

/**
 * Another window has taken the place, the service has put the person out, or the room is gone (twice).
 * The client's own names for these load only with the client.
 */
const FINAL_REASONS: DisconnectReason[] = [2, 4, 5, 10];
/** Of a failed join: the pass opens no room any more. */
const NOT_ALLOWED = 0;

/** What a hidden window does for its person: joins the room, and tries again until the session ends. */
export class Participant {
  readonly number: number;
  private room: PersonRoom | null = null;
  private readonly retry = createDeferredTimers();
  private state: ParticipantStatus;
  private isOver = false;
  /** Who was muted stays so in the next room. */
  private readonly devices: OwnDevices;
  private readonly stopWatching: () => void;

  constructor(
    private readonly data: ParticipantWindowData,
    private readonly report: (state: ParticipantStatus) => void,
    /** Nobody can come back into this session. */
    private readonly onSessionGone: () => void,
  ) {
    const { participantNumber } = data;
    this.number = participantNumber;
    this.state = { participantNumber, status: 'disconnected', isMuted: data.isReturn === true };
    this.devices = ownMicrophone(data, () => this.tellSilence(), !data.isReturn);
    this.devices.onChange(() => this.show({ isMuted: !this.devices.getWishes().microphone }));
    this.stopWatching = this.devices.watch();
  }

  async join(retryCount = 0): Promise<void> {
    const room = new PersonRoom(this.data, this.devices, {
      onBreak: (isBroken) => this.show({ status: isBroken ? 'reconnecting' : 'connected' }),
      disconnected: (reason) => this.handleLoss(reason),
    });
    this.room = room;
    this.show({ status: 'connecting' });
    try {
      if (await room.join()) this.show({ status: 'connected' });
    } catch (error) {
      logger.livekit.error(`${this.tag} No se pudo entrar en la sala:`, error);
      await room.leave();
      if (isForeignAddress(error)) this.show({ status: 'disconnected' });
      else if (isRefused(error)) this.giveUp();
      else this.joinLater(retryCount);
    }
  }

  toggleMute = (): void => this.devices.press('microphone');

  muteByOthers = (): (() => void) => this.devices.muteByOthers();

  /** For good: no attempt follows. */
  async end(): Promise<void> {
    this.isOver = true;
    this.stopWatching();
    this.retry.cancelarTodo();
    await this.room?.leave();
    this.state = { ...this.state, status: 'disconnected' };
    this.report(this.state);
  }

  /** Once joined, the client itself tries to come back; this is what it can't undo. */
  private handleLoss(reason: DisconnectReason): void {
    logger.livekit.warn(`${this.tag} Fuera de la sala:`, reason);
    this.show({ status: 'disconnected' });
    void this.room?.leave();
    if (FINAL_REASONS.includes(reason)) this.giveUp();
    else this.joinLater(0);
  }

  private giveUp(): void {
    if (this.isOver) return;
    this.show({ status: 'disconnected' });
    this.onSessionGone();
  }

  private joinLater(retryCount: number): void {
    if (this.isOver) return;
    const delayMs = liveKitReconnectPolicy.nextRetryDelayInMs({ retryCount, elapsedMs: 0 }) ?? 0;
    this.retry.aplazar(() => void this.join(retryCount + 1), delayMs);
  }

  /** On the desktop: nobody ever sees this window. */
  private tellSilence(): void {
    void showNotification({
      title: i18next.t('localTranslation.person', { number: this.number }),
      body: i18next.t('call.microphoneFailed'),
    });
  }

  private show(changes: Partial<ParticipantStatus>): void {
    if (this.isOver) return;
    this.state = { ...this.state, ...changes };
    this.report(this.state);
  }

  private get tag(): string {
    return `[ParticipantWindow] P${this.number}`;
  }
}

function isRefused(error: unknown): boolean {
  return error instanceof Error && Reflect.get(error, 'reason') === NOT_ALLOWED;
}

/** The same address would be refused again. */
function isForeignAddress(error: unknown): boolean {
  return error instanceof Error && /^(SIN_)?SERVIDOR_DE_SALA/.test(error.message);
}
