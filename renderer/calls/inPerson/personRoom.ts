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
  private hasLeft = false;

  constructor(
    private readonly seat: Seat,
    private readonly listeners: Partial<RoomEventCallbacks>,
  ) {}

  /** True once the person hears and is heard, false when they left meanwhile. Rejects when it failed. */
  async join(isMuted = false): Promise<boolean> {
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
      this.stopListening = listenToRoom(room, this.listeners);
      await room.connect(address, token, MANUAL_SUBSCRIPTION);
      if (!this.hasLeft) {
        this.voices = new SubscriptionKeeper(
          room,
          translationsInto(this.seat.language),
          new VoicePlayer(FULL_VOLUME, outputDeviceId),
        );
        await room.localParticipant.setMicrophoneEnabled(!isMuted);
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

  /** Answers whether the microphone is on now; nothing while it is still being switched. */
  async toggleMicrophone(): Promise<boolean | undefined> {
    if (!this.room || this.isSwitching) return undefined;
    const { localParticipant } = this.room;
    const isEnabled = !localParticipant.isMicrophoneEnabled;
    this.isSwitching = true;
    try {
      await localParticipant.setMicrophoneEnabled(isEnabled);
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
