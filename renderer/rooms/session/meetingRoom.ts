import type { DisconnectReason, Room, RoomEventCallbacks } from 'livekit-client';
import { AUDIO_CONFIG } from '../../core/constants';
import { logger } from '../../core/log';
import { languagesByIdentity } from '../../core/meetings';
import { volumeSettingsService } from '../../core/volumes';
import { TrackSubscription } from '../voices';
import type { CallSession } from './callSource';
import { errorName } from './clientErrors';
import { sendClientReport } from './clientReport';
import { DUPLICATE_IDENTITY, enterRoom, type RoomStay } from './enterRoom';
import { webAudioMixOption } from './mediaRoom';
import type { OwnDevices } from './ownDevices';

/** Where a join stands. "replaced": the same person came in from another device or page. */
type RoomPhase = 'connecting' | 'joined' | 'failed' | 'replaced' | 'dropped';

export interface MeetingRoomState {
  phase: RoomPhase;
  isReconnecting: boolean;
  room: Room | null;
  subscription: TrackSubscription | null;
  /** The people who are heard directly because nobody translates them. */
  untranslated: string[];
  /** By identity, when each person last spoke. */
  lastSpoke: Map<string, number>;
}

/** What the person wants to hear at this moment. */
export interface ListeningWishes {
  listenLanguage: string;
  translationActive: boolean;
}

/** What a join needs of the screen that shows it. */
export interface MeetingRoomScreen {
  readonly meetingId?: string;
  /** The system's own choice when absent. */
  readonly inputDeviceId?: string;
  readonly outputDeviceId?: string;
  readonly devices: OwnDevices;
  getWishes(): ListeningWishes;
  show(changes: Partial<MeetingRoomState>): void;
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
    lastSpoke: new Map(),
  };
}

export function disconnectOutcome(reason: DisconnectReason | undefined): 'replaced' | 'dropped' {
  return reason === DUPLICATE_IDENTITY ? 'replaced' : 'dropped';
}

/** One join of a room of many, from the first try to `leave`. After that the screen hears no more. */
export class MeetingRoom {
  private stay: RoomStay | null = null;
  private subscription: TrackSubscription | null = null;
  private isLeft = false;

  constructor(
    private readonly session: CallSession,
    private readonly screen: MeetingRoomScreen,
  ) {}

  async join(): Promise<void> {
    const { session, screen } = this;
    const start = connecting();
    screen.show(start);
    this.stay = enterRoom({
      url: session.livekitUrl,
      token: session.token,
      options: {
        ...webAudioMixOption(),
        audioCaptureDefaults: { ...AUDIO_CONFIG, deviceId: screen.inputDeviceId },
      },
      devices: screen.devices,
      listen: () => this.listen(start),
      onBreak: (isReconnecting) => screen.show({ isReconnecting }),
    });
    try {
      const room = await this.stay.entered;
      if (!room || this.isLeft) return;
      this.subscription = this.subscribe(room, screen.getWishes());
      screen.show({ phase: 'joined', room, subscription: this.subscription });
    } catch (error) {
      if (this.isLeft) return;
      sendClientReport(screen.meetingId, 'livekit_connect', errorName(error));
      screen.show({ phase: 'failed' });
      screen.onConnectionFailed(error);
    }
  }

  /** The person hangs up, or the screen goes. */
  leave(): void {
    this.isLeft = true;
    this.subscription?.cleanup();
    void this.stay?.leave();
  }

  private subscribe(room: Room, wishes: ListeningWishes): TrackSubscription {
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

  private listen({ lastSpoke }: MeetingRoomState): Partial<RoomEventCallbacks> {
    const { screen } = this;
    return {
      disconnected: (reason) => {
        const phase = disconnectOutcome(reason);
        logger.livekit.warn(`[Room] Desconectado (${phase}):`, reason);
        screen.show({ phase, isReconnecting: false });
      },
      reconnected: () => screen.onReconnected(),
      activeSpeakersChanged: (speakers) => {
        for (const { identity } of speakers) lastSpoke.set(identity, performance.now());
      },
    };
  }
}
