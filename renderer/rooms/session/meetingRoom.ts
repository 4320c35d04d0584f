import i18next from 'i18next';
import type { DisconnectReason, LocalParticipant, Room } from 'livekit-client';
import { AUDIO_CONFIG } from '../../core/constants';
import { logger } from '../../core/log';
import { languagesByIdentity } from '../../core/meetings';
import { showErrorNotice } from '../../core/notices';
import { volumeSettingsService } from '../../core/volumes';
import { TrackSubscription } from '../voices';
import type { CallSession } from './callSource';
import { type ReportStage, sendClientReport } from './clientReport';
import {
  CONNECTION_BROKE,
  describeMedia,
  errorName,
  isMediaOn,
  MEDIA_TRIES,
  type MediaKind,
  needsMicRepublish,
  settleMedia,
  webAudioMixOption,
} from './localMedia';
import {
  checkRoomServerUrl,
  createMediaRoom,
  listenToRoom,
  MANUAL_SUBSCRIPTION,
  stopTracksAndDisconnect,
} from './mediaRoom';

/** Where a join stands. "replaced": the same person came in from another device or page. */
type RoomPhase = 'connecting' | 'joined' | 'failed' | 'replaced' | 'dropped';

/** The texts that tell of a device which couldn't be switched name it, too. */
export type MediaKey = 'meetings.room.micFailed' | 'meetings.room.cameraFailed';

export interface MeetingRoomState {
  phase: RoomPhase;
  isReconnecting: boolean;
  room: Room | null;
  subscription: TrackSubscription | null;
  /** The people who are heard directly because nobody translates them. */
  untranslated: string[];
  /** Devices that are being switched. */
  busyMedia: Set<MediaKey>;
  /** By identity, when each person last spoke. */
  lastSpoke: Map<string, number>;
}

/** What the person wants at this moment. */
export interface RoomWishes {
  listenLanguage: string;
  translationActive: boolean;
  microphone: boolean;
  camera: boolean;
}

/** What a join needs of the screen that shows it. */
export interface MeetingRoomScreen {
  readonly meetingId?: string;
  /** The system's own choice when absent. */
  readonly inputDeviceId?: string;
  readonly outputDeviceId?: string;
  getWishes(): RoomWishes;
  show(changes: Partial<MeetingRoomState>): void;
  onMediaOff(kind: MediaKind): void;
  /** The device doesn't change as the person wants it. */
  onMediaStays(kind: MediaKind, isOn: boolean): void;
  /** What the person reads then; absent in meetings. */
  mediaOffText?(kind: MediaKind): string;
  onConnectionFailed(error: unknown): void;
  onReconnected(): void;
}

export function connecting(): MeetingRoomState {
  return {
    phase: 'connecting',
    isReconnecting: false,
    room: null,
    subscription: null,
    untranslated: [],
    busyMedia: new Set(),
    lastSpoke: new Map(),
  };
}

export const MEDIA_KEYS: Record<MediaKind, MediaKey> = {
  microphone: 'meetings.room.micFailed',
  camera: 'meetings.room.cameraFailed',
};
/** The client's own name for it loads only with the client. */
const DUPLICATE_IDENTITY: DisconnectReason = 2;

export function disconnectOutcome(
  reason: DisconnectReason | undefined,
  joined: boolean,
): 'replaced' | 'dropped' | 'failed' {
  if (reason === DUPLICATE_IDENTITY) return 'replaced';
  return joined ? 'dropped' : 'failed';
}

/** One join of a room of many, from the first try to `leave`. After that the screen hears no more. */
export class MeetingRoom {
  private room: Room | null = null;
  private subscription: TrackSubscription | null = null;
  private stopListening = () => {};
  private isLeft = false;
  /** The room ended by itself. */
  private isClosed = false;
  private closeReason: string | undefined;
  private readonly start = connecting();

  constructor(
    private readonly session: CallSession,
    private readonly screen: MeetingRoomScreen,
  ) {}

  async join(): Promise<void> {
    const { session, screen } = this;
    const wishes = screen.getWishes();
    screen.show(this.start);
    try {
      const address = checkRoomServerUrl(session.livekitUrl);
      const room = await createMediaRoom({
        ...webAudioMixOption(),
        audioCaptureDefaults: { ...AUDIO_CONFIG, deviceId: screen.inputDeviceId },
      });
      if (this.isLeft) return;
      this.room = room;
      this.stopListening = this.listen(room);
      await room.connect(address, session.token, MANUAL_SUBSCRIPTION);
      if (this.isGone()) return await this.close(room);
      this.subscription = this.subscribe(room, wishes);
      screen.show({ phase: 'joined', room, subscription: this.subscription });
      await this.publish(room);
    } catch (error) {
      await this.fail(error);
    }
  }

  /** The person hangs up, or the screen goes. */
  leave(): void {
    this.isLeft = true;
    const { room } = this;
    this.forget();
    if (room) void stopTracksAndDisconnect(room);
  }

  /** The person wants a device otherwise than before. */
  async follow(kind: MediaKind): Promise<void> {
    // What they want while the room is being joined is heeded then.
    if (!this.room || !this.subscription) return;
    const { localParticipant } = this.room;
    const failure = await this.settle(localParticipant, kind, 1);
    if (failure && !this.isGone())
      this.screen.onMediaStays(kind, isMediaOn(localParticipant, kind));
  }

  private subscribe(room: Room, wishes: RoomWishes): TrackSubscription {
    return new TrackSubscription(room, {
      translationEnabled: wishes.translationActive,
      myLanguage: wishes.listenLanguage,
      participantLanguages: Object.fromEntries(languagesByIdentity(this.session.participants)),
      originalVoice: volumeSettingsService.loadOriginalVoiceSettings(),
      translationVolumePercent: volumeSettingsService.loadTranslationVolumeSettings().volumePercent,
      outputDeviceId: this.screen.outputDeviceId,
      onSinTraduccion: (untranslated) => this.screen.show({ untranslated }),
    });
  }

  private async publish(room: Room): Promise<void> {
    const { localParticipant } = room;
    const microphone = await this.settle(localParticipant, 'microphone', MEDIA_TRIES);
    const camera = await this.settle(localParticipant, 'camera', MEDIA_TRIES);
    if (this.isGone()) return await this.close(room);
    if (camera) this.goOnWithout('camera', camera);
    if (microphone) this.goOnWithout('microphone', microphone);
    logger.livekit.log(describeMedia(localParticipant, this.screen.getWishes().microphone));
  }

  private async settle(
    participant: LocalParticipant,
    kind: MediaKind,
    tries: number,
  ): Promise<string | undefined> {
    const { busyMedia } = this.start;
    const key = MEDIA_KEYS[kind];
    // Whoever is at it looks again in the end.
    if (busyMedia.has(key)) return undefined;
    busyMedia.add(key);
    try {
      return await settleMedia(participant, kind, tries, () =>
        this.isGone() ? undefined : this.screen.getWishes()[kind],
      );
    } finally {
      busyMedia.delete(key);
    }
  }

  /** Of two failures the microphone's stays on the screen. */
  private goOnWithout(kind: MediaKind, failure: string): void {
    this.report(kind, failure);
    this.screen.onMediaOff(kind);
    const key = kind === 'microphone' ? 'micUnavailable' : 'cameraUnavailable';
    showErrorNotice(this.screen.mediaOffText?.(kind) ?? i18next.t(`meetings.room.${key}`));
  }

  private listen(room: Room): () => void {
    const { screen } = this;
    return listenToRoom(room, {
      disconnected: (reason) => this.handleDisconnected(reason),
      reconnecting: () => screen.show({ isReconnecting: true }),
      // All that the client says as long as the network is gone but looks well to the engine.
      signalReconnecting: () => screen.show({ isReconnecting: true }),
      reconnected: () => {
        screen.show({ isReconnecting: false });
        void this.restoreMicrophone(room);
        screen.onReconnected();
      },
      activeSpeakersChanged: (speakers) => {
        for (const { identity } of speakers) this.start.lastSpoke.set(identity, performance.now());
      },
      localTrackPublished: ({ kind }) => {
        if (kind === 'audio') logger.livekit.log('🎤 [Room] El micrófono se publica');
      },
      // Also when a device is unplugged, and no other one takes its place.
      trackMuted: ({ source }, participant) => {
        if (participant !== room.localParticipant) return;
        if (source !== 'microphone' && source !== 'camera') return;
        if (!this.start.busyMedia.has(MEDIA_KEYS[source])) screen.onMediaOff(source);
      },
      localTrackUnpublished: ({ kind }) => {
        if (kind === 'audio') logger.livekit.warn('🎤 [Room] El micrófono ya no se publica');
      },
      mediaDevicesError: (error) => logger.livekit.error('🎤 [Room] Error de dispositivo:', error),
    });
  }

  private handleDisconnected(reason: DisconnectReason | undefined): void {
    const phase = disconnectOutcome(reason, this.subscription !== null);
    logger.livekit.warn(`[Room] Desconectado (${phase}):`, reason);
    this.isClosed = true;
    if (phase === 'failed') this.closeReason = `dropped_while_joining:${reason}`;
    this.screen.show({ phase, isReconnecting: false });
  }

  private async restoreMicrophone({ localParticipant }: Room): Promise<void> {
    const isMissing = needsMicRepublish({
      quiereElMicro: this.screen.getWishes().microphone,
      microEncendido: localParticipant.isMicrophoneEnabled,
      pistasDeAudio: localParticipant.audioTrackPublications.size,
    });
    if (!isMissing) return;
    logger.livekit.warn('🎤 [Room] El micrófono no volvió tras reconectar: se enciende otra vez');
    const failure = await this.settle(localParticipant, 'microphone', 1);
    // Should the connection have broken once more, the next reconnection tries again.
    if (!failure || failure === CONNECTION_BROKE || this.isGone()) return;
    this.goOnWithout('microphone', failure);
  }

  private isGone(): boolean {
    return this.isLeft || this.isClosed;
  }

  /** Devices that opened during the goodbye go dark, too. */
  private async close(room: Room): Promise<void> {
    this.forget();
    await stopTracksAndDisconnect(room);
    if (!this.isLeft && this.closeReason) this.report('livekit_connect', this.closeReason);
  }

  private async fail(error: unknown): Promise<void> {
    const { room } = this;
    this.forget();
    if (room) await stopTracksAndDisconnect(room);
    if (this.isLeft) return;
    this.report('livekit_connect', errorName(error));
    // Who was replaced is told so, whatever the attempt says of it.
    if (!this.isClosed) this.screen.show({ phase: 'failed', room: null, subscription: null });
    this.screen.onConnectionFailed(error);
  }

  private forget(): void {
    this.stopListening();
    this.subscription?.cleanup();
    this.subscription = null;
    this.room = null;
  }

  private report(stage: ReportStage, error: string): void {
    sendClientReport(this.screen.meetingId, stage, error);
  }
}
