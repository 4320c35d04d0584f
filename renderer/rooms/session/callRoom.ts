import i18next from 'i18next';
import type {
  LocalParticipant,
  Participant,
  RemoteParticipant,
  Room,
  RoomEventCallbacks,
  TrackPublication,
} from 'livekit-client';
import { AUDIO_CONFIG } from '../../core/constants';
import { logger } from '../../core/log';
import {
  checkRoomServerUrl,
  createMediaRoom,
  listenToRoom,
  MANUAL_SUBSCRIPTION,
  stopTracksAndDisconnect,
} from './mediaRoom';
import { liveKitReconnectPolicy } from './reconnectPolicy';

type CallQuality = 'excellent' | 'good' | 'poor' | 'reconnecting';

export interface CallRoomOptions {
  onConnectionQualityChanged?(quality: CallQuality): void;
  onLocalSpeakingChanged?(speaking: boolean): void;
  onDisconnected?: RoomEventCallbacks['disconnected'];
  onParticipantConnected?(participant: RemoteParticipant): void;
  /** The participant is still among `remoteParticipants` then. */
  onParticipantDisconnected?(participant: RemoteParticipant): void;
  /** The system's own choice when absent. */
  inputDeviceId?: string;
}

export interface CallRoomState {
  /** Once it is joined. */
  room: Room | null;
  isConnecting: boolean;
  isConnected: boolean;
  /** In the person's language. */
  error: string | null;
  localParticipant: LocalParticipant | null;
  remoteParticipants: RemoteParticipant[];
  isMicrophoneEnabled: boolean;
  isCameraEnabled: boolean;
}

export const NO_ROOM: CallRoomState = {
  room: null,
  isConnecting: false,
  isConnected: false,
  error: null,
  localParticipant: null,
  remoteParticipants: [],
  isMicrophoneEnabled: true,
  isCameraEnabled: false,
};

const CAMERA_RESOLUTION = { width: 1280, height: 720 };

/** One room at a time, joined and left at a call screen's wish. */
export class CallRoom {
  /** Also while it is being joined. */
  private room: Room | null = null;
  private stopListening = () => {};
  private isConnecting = false;
  private isToggling = false;
  /** Counts the departures: who joins sees by it that the person has hung up meanwhile. */
  private departures = 0;
  private people: RemoteParticipant[] = [];

  constructor(
    private readonly getOptions: () => CallRoomOptions,
    private readonly set: (changes: Partial<CallRoomState>) => void,
  ) {}

  /** True once the room is joined and the person's media are set. Never throws. */
  connect = async (
    url: string,
    token: string,
    enableCamera = false,
    enableMic = true,
  ): Promise<boolean> => {
    if (this.isConnecting || (this.room && this.room.state !== 'disconnected')) {
      logger.livekit.warn('Ya conectando o conectado');
      return false;
    }
    this.isConnecting = true;
    this.set({ isConnecting: true, error: null });
    const departures = this.departures;
    const hasLeft = () => departures !== this.departures;
    try {
      const room = await this.join(url, token, hasLeft);
      if (!room) return false;
      await this.openMedia(room, enableCamera, enableMic, hasLeft);
      if (hasLeft()) {
        logger.livekit.log('Se colgó mientras se abrían los medios; apagándolos');
        await stopTracksAndDisconnect(room);
        return false;
      }
      return true;
    } finally {
      this.isConnecting = false;
      this.set({ isConnecting: false });
    }
  };

  disconnect = async (): Promise<void> => {
    this.departures += 1;
    const { room } = this;
    if (room) {
      await stopTracksAndDisconnect(room);
      if (this.room === room) this.forgetRoom();
    }
    const { isConnecting: _stays, error: _shown, ...left } = NO_ROOM;
    this.set(left);
  };

  toggleMicrophone = () =>
    this.toggle(async ({ localParticipant }) => {
      const isMicrophoneEnabled = !localParticipant.isMicrophoneEnabled;
      await localParticipant.setMicrophoneEnabled(isMicrophoneEnabled);
      this.set({ isMicrophoneEnabled });
    });

  toggleCamera = () =>
    this.toggle(async ({ localParticipant }) => {
      const isCameraEnabled = !localParticipant.isCameraEnabled;
      await localParticipant.setCameraEnabled(isCameraEnabled);
      this.set({ isCameraEnabled });
    });

  /** Null when it failed, or when the person left meanwhile. */
  private async join(url: string, token: string, hasLeft: () => boolean): Promise<Room | null> {
    let room: Room | undefined;
    try {
      const address = checkRoomServerUrl(url);
      room = await createMediaRoom({
        reconnectPolicy: liveKitReconnectPolicy,
        dynacast: true,
        adaptiveStream: true,
        audioCaptureDefaults: { ...AUDIO_CONFIG, deviceId: this.getOptions().inputDeviceId },
        videoCaptureDefaults: { resolution: CAMERA_RESOLUTION },
      });
      if (hasLeft()) return null;
      this.forgetRoom();
      this.room = room;
      this.stopListening = this.listen(room);
      await room.connect(address, token, MANUAL_SUBSCRIPTION);
      if (hasLeft()) {
        await stopTracksAndDisconnect(room);
        return null;
      }
      // Whoever is there can be heard now, however long the own microphone takes to open.
      this.set({ room, localParticipant: room.localParticipant });
      this.showPeople(room);
      return room;
    } catch (error) {
      if (room) await stopTracksAndDisconnect(room);
      // Who has hung up doesn't want to know how the attempt ended.
      if (hasLeft()) return null;
      logger.livekit.error('Error conectando:', error);
      this.forgetRoom();
      this.set({
        room: null,
        isConnected: false,
        localParticipant: null,
        error: i18next.t('auth.errors.connection'),
      });
      return null;
    }
  }

  /** A call goes on without voice or picture: the person still hears the other side. */
  private async openMedia(
    { localParticipant }: Room,
    enableCamera: boolean,
    enableMic: boolean,
    hasLeft: () => boolean,
  ): Promise<void> {
    try {
      await localParticipant.setMicrophoneEnabled(enableMic);
      if (!hasLeft()) this.set({ isMicrophoneEnabled: enableMic });
    } catch (error) {
      logger.livekit.error('No se pudo abrir el micrófono; la llamada sigue sin voz:', error);
      if (hasLeft()) return;
      this.set({ isMicrophoneEnabled: false, error: i18next.t('call.microphoneFailed') });
    }
    if (!enableCamera || hasLeft()) return;
    try {
      await localParticipant.setCameraEnabled(true);
      if (!hasLeft()) this.set({ isCameraEnabled: true });
    } catch (error) {
      logger.livekit.error('No se pudo abrir la cámara; la llamada sigue sin imagen:', error);
      if (!hasLeft()) this.set({ isCameraEnabled: false });
    }
  }

  private listen(room: Room): () => void {
    const isMe = (participant: Participant) =>
      participant.identity === room.localParticipant.identity;
    const tellQuality = (quality: CallQuality) =>
      this.getOptions().onConnectionQualityChanged?.(quality);
    // A device that is unplugged, and that no other one replaces, is muted by the client.
    const showDevice = (isOn: boolean) => (device: TrackPublication, participant: Participant) => {
      if (!isMe(participant)) return;
      if (device.source === 'microphone') this.set({ isMicrophoneEnabled: isOn });
      if (device.source === 'camera') this.set({ isCameraEnabled: isOn });
    };
    return listenToRoom(room, {
      connected: () => this.set({ isConnected: true, localParticipant: room.localParticipant }),
      disconnected: (reason) => {
        logger.livekit.warn('Desconectado:', reason);
        this.set({ isConnected: false });
        this.getOptions().onDisconnected?.(reason);
      },
      reconnecting: () => tellQuality('reconnecting'),
      // All that the client says as long as the network is gone but looks well to the engine.
      signalReconnecting: () => tellQuality('reconnecting'),
      reconnected: () => {
        tellQuality('good');
        const gone = this.people.filter(({ identity }) => !room.remoteParticipants.has(identity));
        for (const participant of gone) this.tellDeparture(room, participant);
      },
      participantConnected: (participant) => {
        this.showPeople(room);
        this.getOptions().onParticipantConnected?.(participant);
      },
      participantDisconnected: async (participant) => {
        // To reconnect, the client first takes everybody away, and says only then what it does. Who is
        // really gone is known once it is back.
        await Promise.resolve();
        if (room.state === 'connected') this.tellDeparture(room, participant);
      },
      connectionQualityChanged: (quality, participant) => {
        if (!isMe(participant)) return;
        tellQuality(quality === 'excellent' || quality === 'poor' ? quality : 'good');
      },
      activeSpeakersChanged: (speakers) =>
        this.getOptions().onLocalSpeakingChanged?.(speakers.some(isMe)),
      trackMuted: showDevice(false),
      trackUnmuted: showDevice(true),
      mediaDevicesError: (error) => {
        logger.livekit.error('Error de dispositivo:', error);
        this.set({ error: i18next.t('call.deviceError') });
      },
    });
  }

  private tellDeparture(room: Room, participant: RemoteParticipant): void {
    this.getOptions().onParticipantDisconnected?.(participant);
    this.showPeople(room);
  }

  private showPeople(room: Room): void {
    this.people = [...room.remoteParticipants.values()];
    this.set({ remoteParticipants: this.people });
  }

  /** Microphone and camera change one after the other: the second press in between does nothing. */
  private async toggle(change: (room: Room) => Promise<void>): Promise<void> {
    if (!this.room || this.isToggling) return;
    this.isToggling = true;
    try {
      await change(this.room);
    } finally {
      this.isToggling = false;
    }
  }

  private forgetRoom(): void {
    this.stopListening();
    this.stopListening = () => {};
    this.room = null;
  }
}
