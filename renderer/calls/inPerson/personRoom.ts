import { AUDIO_CONFIG } from '../../core/constants';
import { normaliseLanguageCode } from '../../core/net';
import {
  enterRoom,
  isTranslatorBot,
  isTranslatorTrack,
  type Listener,
  liveKitReconnectPolicy,
  OwnDevices,
  type RoomEventCallbacks,
  type RoomStay,
  SubscriptionKeeper,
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
  /** Hears when the voices no longer come through, and when they do again. */
  onBreak?(isBroken: boolean): void;
}

const FULL_VOLUME = { translationPercent: 100, originalVoicePercent: 0 };

/** Any other microphone is the other person's. Who has lost their own goes on once it is back. */
export function ownMicrophone(
  { inputDeviceId }: Pick<Seat, 'inputDeviceId'>,
  onTrouble: () => void,
  isOn = true,
): OwnDevices {
  const needs = { microphoneId: inputDeviceId, comesBack: true, onTrouble };
  return new OwnDevices({ microphone: isOn, camera: false }, needs);
}

/**
 * One of two people at one computer, in the media room. Their own microphone goes in, and out of their
 * headset comes only the translator: the other person sits beside them.
 */
export class PersonRoom {
  private voices: SubscriptionKeeper | undefined;
  private stay: RoomStay | undefined;

  constructor(
    private readonly seat: Seat,
    readonly devices: OwnDevices,
    private readonly listeners: PersonListeners,
  ) {}

  /** True once the person hears the translator, false when they left meanwhile. Rejects when it failed. */
  async join(): Promise<boolean> {
    const { livekitUrl, token, language, inputDeviceId, outputDeviceId } = this.seat;
    const { onBreak, ...listeners } = this.listeners;
    this.stay = enterRoom({
      url: livekitUrl,
      token,
      options: {
        reconnectPolicy: liveKitReconnectPolicy,
        dynacast: true,
        adaptiveStream: true,
        audioCaptureDefaults: {
          ...AUDIO_CONFIG,
          ...(inputDeviceId && { deviceId: { exact: inputDeviceId } }),
        },
      },
      devices: this.devices,
      onBreak,
      listen: () => ({
        ...listeners,
        localTrackPublished: ({ audioTrack }) => {
          // For a device that is gone the client takes another one. Refused that, it mutes the person.
          if (audioTrack) audioTrack.setDeviceId = refuseOtherDevice;
        },
      }),
    });
    const room = await this.stay.entered;
    if (!room) return false;
    this.voices = new SubscriptionKeeper(
      room,
      translationsInto(language),
      // Any other headset is the other person's.
      new VoicePlayer(FULL_VOLUME, outputDeviceId, 'none'),
    );
    return true;
  }

  /** The listeners hear no more. Never fails. */
  async leave(): Promise<void> {
    this.voices?.cleanup();
    await this.stay?.leave();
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
