import { AUDIO_CONFIG } from '../../core/constants';
import { logger } from '../../core/log';
import { normaliseLanguageCode } from '../../core/net';
import {
  checkRoomServerUrl,
  createMediaRoom,
  isTranslatorBot,
  isTranslatorTrack,
  type Listener,
  listenToRoom,
  liveKitReconnectPolicy,
  MANUAL_SUBSCRIPTION,
  type Room,
  type RoomEventCallbacks,
  SubscriptionKeeper,
  stopTracksAndDisconnect,
  VoicePlayer,
} from '../../rooms';

/** How one of the two people takes part. */
export interface Seat {
  livekitUrl: string;
  token: string;
  language: string;
  inputDeviceId?: string;
  outputDeviceId?: string;
}

interface PersonListeners extends Partial<RoomEventCallbacks> {
  /** Their microphone was pulled out, or is back: nobody hears them in between. */
  microphoneIsThere?(isThere: boolean): void;
}

const NO_SUCH_DEVICE = ['OverconstrainedError', 'NotFoundError'];
const FULL_VOLUME = { translationPercent: 100, originalVoicePercent: 0 };

/**
 * One of two people at one computer, in the media room. Their own microphone goes in, and out of their
 * headset comes only the translator: the other person sits beside them.
 */
export class PersonRoom {
  private room: Room | null = null;
  private voices: SubscriptionKeeper | undefined;
  private stopListening = () => {};
  private isSwitching = false;
  private isUnplugged = false;
  private hasLeft = false;

  constructor(
    private readonly seat: Seat,
    private readonly listeners: PersonListeners,
  ) {}

  /** True once the person hears and is heard, false when they left meanwhile. Rejects when it failed. */
  async join(isMuted = () => false): Promise<boolean> {
    const { livekitUrl, token, inputDeviceId, outputDeviceId } = this.seat;
    const address = checkRoomServerUrl(livekitUrl);
    this.isSwitching = true;
    try {
      const room = await createMediaRoom({
        reconnectPolicy: liveKitReconnectPolicy,
        dynacast: true,
        adaptiveStream: true,
        // Any other microphone is the other person's.
        audioCaptureDefaults: {
          ...AUDIO_CONFIG,
          ...(inputDeviceId && { deviceId: { exact: inputDeviceId } }),
        },
      });
      if (this.hasLeft) return false;
      this.room = room;
      this.stopListening = this.listen(room);
      await room.connect(address, token, MANUAL_SUBSCRIPTION);
      if (!this.hasLeft) {
        this.voices = new SubscriptionKeeper(
          room,
          translationsInto(this.seat.language),
          new VoicePlayer(FULL_VOLUME, outputDeviceId),
        );
        if (!isMuted()) await this.openMicrophone(room);
        // It may take seconds to open, and nobody wants to be heard against their will.
        if (isMuted()) await room.localParticipant.setMicrophoneEnabled(false);
      }
      if (this.hasLeft) {
        logger.livekit.log('Se cerró mientras se abría el micrófono; apagándolo');
        await stopTracksAndDisconnect(room);
        return false;
      }
      if (room.state === 'disconnected') throw new Error('The room was lost while joining');
      return true;
    } catch (error) {
      // Who has left doesn't want to know how the attempt ended.
      if (this.hasLeft) return false;
      throw error;
    } finally {
      this.isSwitching = false;
    }
  }

  private async openMicrophone({ localParticipant }: Room): Promise<void> {
    try {
      await localParticipant.setMicrophoneEnabled(true);
    } catch (error) {
      if (!NO_SUCH_DEVICE.includes((error as Error).name)) throw error;
      this.missMicrophone();
    }
  }

  private missMicrophone(): void {
    this.isUnplugged = true;
    this.listeners.microphoneIsThere?.(false);
  }

  private listen(room: Room): () => void {
    const { microphoneIsThere, ...listeners } = this.listeners;
    const stopListening = listenToRoom(room, {
      ...listeners,
      localTrackPublished: ({ audioTrack }) => {
        // For a device that is gone the client takes another one. Refused that, it mutes the person.
        if (audioTrack) audioTrack.setDeviceId = refuseOtherDevice;
      },
      trackMuted: ({ track }, participant) => {
        if (participant !== room.localParticipant) return;
        if (track?.mediaStreamTrack.readyState === 'ended') this.missMicrophone();
      },
    });
    const lookForMicrophone = async () => {
      if (!this.isUnplugged) return;
      // As long as it isn't back, this fails.
      const isOn = await this.toggleMicrophone().catch(() => undefined);
      if (isOn) microphoneIsThere?.(true);
    };
    const { mediaDevices } = navigator;
    mediaDevices?.addEventListener('devicechange', lookForMicrophone);
    return () => {
      stopListening();
      mediaDevices?.removeEventListener('devicechange', lookForMicrophone);
    };
  }

  /** Answers whether the microphone is on now; nothing while it is still being switched. */
  async toggleMicrophone(): Promise<boolean | undefined> {
    if (!this.room || this.isSwitching) return undefined;
    const { localParticipant } = this.room;
    const isEnabled = !localParticipant.isMicrophoneEnabled;
    this.isSwitching = true;
    try {
      await localParticipant.setMicrophoneEnabled(isEnabled);
      this.isUnplugged = false;
      return isEnabled;
    } finally {
      this.isSwitching = false;
    }
  }

  isMicrophoneEnabled(): boolean {
    return this.room?.localParticipant.isMicrophoneEnabled ?? false;
  }

  /** The listeners hear no more. Never fails. */
  async leave(): Promise<void> {
    this.hasLeft = true;
    this.stopListening();
    this.voices?.cleanup();
    if (this.room) await stopTracksAndDisconnect(this.room);
  }
}

async function refuseOtherDevice(): Promise<never> {
  throw new Error("Any other microphone is the other person's");
}

function translationsInto(language: string): Listener {
  const ending = `_${normaliseLanguageCode(language)}`;
  return {
    lookAround: () => undefined,
    decide({ kind, trackName }, { identity }) {
      const isTranslation =
        kind === 'audio' &&
        isTranslatorBot(identity) &&
        isTranslatorTrack(trackName) &&
        trackName.endsWith(ending);
      return isTranslation
        ? { subscribe: true, channel: 'translation', reason: 'traducción a su idioma' }
        : { subscribe: false, reason: 'no es la traducción a su idioma' };
    },
  };
}
