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
  describeMedia,
  errorName,
  joinMediaOrStay,
  needsMicRepublish,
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
  /** Devices that are being switched: who wants to switch one of them waits. */
  busyMedia: Set<MediaKey>;
  /** By identity, when each person last spoke. */
  lastSpoke: Map<string, number>;
}

export type MediaKind = 'microphone' | 'camera';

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

/** The client itself hopes for ten seconds each time. */
const MEDIA_TRIES = 4;
/** The client's name for it: it says nothing about the device. */
const CONNECTION_BROKE = 'ConnectionError';
const MEDIA_KEYS: MediaKey[] = ['meetings.room.micFailed', 'meetings.room.cameraFailed'];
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
      await this.publish(room, wishes);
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

  private async publish(room: Room, wishes: RoomWishes): Promise<void> {
    const { busyMedia } = this.start;
    const { localParticipant } = room;
    let microphone: string | undefined;
    let camera: string | undefined;
    for (const key of MEDIA_KEYS) busyMedia.add(key);
    try {
      microphone = await this.open(localParticipant, 'microphone', wishes.microphone);
      if (!this.isGone()) camera = await this.open(localParticipant, 'camera', wishes.camera);
    } finally {
      for (const key of MEDIA_KEYS) busyMedia.delete(key);
    }
    if (this.isGone()) return await this.close(room);
    if (camera) this.goOnWithout('camera', camera);
    if (microphone) this.goOnWithout('microphone', microphone);
    logger.livekit.log(describeMedia(localParticipant, wishes.microphone));
  }

  private async open(
    participant: LocalParticipant,
    kind: MediaKind,
    wanted: boolean,
  ): Promise<string | undefined> {
    for (let tries = MEDIA_TRIES; ; tries -= 1) {
      const failure = await joinMediaOrStay(participant, kind, wanted);
      if (failure !== CONNECTION_BROKE || tries === 1 || this.isGone()) return failure;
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
        for (const { identity } of speakers) this.start.lastSpoke.set(identity, Date.now());
      },
      localTrackPublished: ({ kind }) => {
        if (kind === 'audio') logger.livekit.log('🎤 [Room] El micrófono se publica');
      },
      // Also when a device is unplugged, and no other one takes its place.
      trackMuted: ({ source }, participant) => {
        if (participant !== room.localParticipant) return;
        if (source === 'microphone' || source === 'camera') screen.onMediaOff(source);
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
    const failure = await joinMediaOrStay(localParticipant, 'microphone', true);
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
