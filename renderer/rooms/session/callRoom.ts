import i18next from 'i18next';
import type {
  LocalParticipant,
  Participant,
  RemoteParticipant,
  Room,
  RoomEventCallbacks,
  TrackPublication,
} from 'livekit-client';
import { AUDIO_CONFIG, LIVEKIT_RECONNECT_DELAYS } from '../../core/constants';
import { wait } from '../../core/helpers';
import { logger } from '../../core/log';
import {
  CONNECTION_BROKE,
  errorName,
  MEDIA_TRIES,
  needsMicRepublish,
  settleMedia,
} from './localMedia';
import {
  checkRoomServerUrl,
  createMediaRoom,
  listenToRoom,
  MANUAL_SUBSCRIPTION,
  stopTracksAndDisconnect,
} from './mediaRoom';
import { disconnectOutcome } from './meetingRoom';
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
  private isJoining = false;
  private isToggling = false;
  /** From the start of the join on. */
  private isMicrophoneOpening = false;
  private isMicrophoneWanted = true;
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
    this.isMicrophoneOpening = true;
    this.set({ isConnecting: true, error: null });
    this.showMicrophone(enableMic);
    const departures = this.departures;
    const hasLeft = () => departures !== this.departures;
    try {
      const room = await this.join(url, token, hasLeft);
      if (!room) return false;
      await this.openMedia(room, enableCamera, hasLeft);
      if (hasLeft()) {
        logger.livekit.log('Se colgó mientras se abrían los medios; apagándolos');
        await stopTracksAndDisconnect(room);
        return false;
      }
      return true;
    } finally {
      this.isConnecting = false;
      this.isMicrophoneOpening = false;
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

  toggleMicrophone = async (): Promise<void> => {
    if (this.isMicrophoneOpening) {
      this.showMicrophone(!this.isMicrophoneWanted);
      return;
    }
    await this.toggle(async ({ localParticipant }) => {
      const isOn = !localParticipant.isMicrophoneEnabled;
      await localParticipant.setMicrophoneEnabled(isOn);
      this.showMicrophone(isOn);
    });
  };

  toggleCamera = () =>
    this.toggle(async ({ localParticipant }) => {
      const isCameraEnabled = !localParticipant.isCameraEnabled;
      await localParticipant.setCameraEnabled(isCameraEnabled);
      this.set({ isCameraEnabled });
    });

  /** Null when it failed, or when the person left meanwhile. */
  private async join(url: string, token: string, hasLeft: () => boolean): Promise<Room | null> {
    this.isJoining = true;
    try {
      const address = checkRoomServerUrl(url);
      for (let tries = 0; !hasLeft(); tries += 1) {
        try {
          return await this.enter(address, token, hasLeft);
        } catch (error) {
          const waitMs = LIVEKIT_RECONNECT_DELAYS[tries];
          if (waitMs === undefined || !isConnectionBroken(error)) throw error;
          // The other side is there already, and would be left alone.
          logger.livekit.warn('La red se cortó al entrar; se intenta otra vez:', error);
          await wait(waitMs);
        }
      }
      return null;
    } catch (error) {
      // Who has hung up doesn't want to know how the attempt ended.
      if (hasLeft()) return null;
      logger.livekit.error('Error conectando:', error);
      this.set({
        room: null,
        isConnected: false,
        localParticipant: null,
        error: i18next.t('auth.errors.connection'),
      });
      return null;
    } finally {
      this.isJoining = false;
    }
  }

  private async enter(
    address: string,
    token: string,
    hasLeft: () => boolean,
  ): Promise<Room | null> {
    const room = await createMediaRoom({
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
    try {
      await room.connect(address, token, MANUAL_SUBSCRIPTION);
    } catch (error) {
      await stopTracksAndDisconnect(room);
      if (this.room === room) this.forgetRoom();
      throw error;
    }
    if (hasLeft()) {
      await stopTracksAndDisconnect(room);
      return null;
    }
    // Whoever is there can be heard now, however long the own microphone takes to open.
    this.set({ room, localParticipant: room.localParticipant });
    this.showPeople(room);
    return room;
  }

  /** A call goes on without voice or picture: the person still hears the other side. */
  private async openMedia(
    room: Room,
    enableCamera: boolean,
    hasLeft: () => boolean,
  ): Promise<void> {
    await this.openMicrophone(room, hasLeft);
    if (!enableCamera || hasLeft()) return;
    const wantsCamera = () => (hasLeft() ? undefined : true);
    const failure = await settleMedia(room.localParticipant, 'camera', MEDIA_TRIES, wantsCamera);
    if (!hasLeft()) this.set({ isCameraEnabled: failure === undefined });
  }

  private async openMicrophone({ localParticipant }: Room, hasLeft: () => boolean): Promise<void> {
    this.isMicrophoneOpening = true;
    const failure = await settleMedia(localParticipant, 'microphone', MEDIA_TRIES, () =>
      hasLeft() ? undefined : this.isMicrophoneWanted,
    );
    this.isMicrophoneOpening = false;
    if (!failure || hasLeft()) return;
    this.showMicrophone(false);
    this.set({ error: i18next.t('call.microphoneFailed') });
  }

  private listen(room: Room): () => void {
    const isMe = (participant: Participant) =>
      participant.identity === room.localParticipant.identity;
    const tellQuality = (quality: CallQuality) =>
      this.getOptions().onConnectionQualityChanged?.(quality);
    // A device that is unplugged, and that no other one replaces, is muted by the client.
    const showDevice = (isOn: boolean) => (device: TrackPublication, participant: Participant) => {
      if (!isMe(participant)) return;
      if (device.source === 'microphone' && !this.isMicrophoneOpening) this.showMicrophone(isOn);
      if (device.source === 'camera') this.set({ isCameraEnabled: isOn });
    };
    return listenToRoom(room, {
      connected: () => this.set({ isConnected: true, localParticipant: room.localParticipant }),
      disconnected: (reason) => {
        logger.livekit.warn('Desconectado:', reason);
        this.set({ isConnected: false });
        // Who joins learns from the attempt itself how it ended.
        if (this.isJoining && disconnectOutcome(reason, false) !== 'replaced') return;
        this.getOptions().onDisconnected?.(reason);
      },
      reconnecting: () => tellQuality('reconnecting'),
      // All that the client says as long as the network is gone but looks well to the engine.
      signalReconnecting: () => tellQuality('reconnecting'),
      reconnected: () => {
        tellQuality('good');
        const gone = this.people.filter(({ identity }) => !room.remoteParticipants.has(identity));
        for (const participant of gone) this.tellDeparture(room, participant);
        void this.restoreMicrophone(room);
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

  private async restoreMicrophone(room: Room): Promise<void> {
    const { isMicrophoneEnabled, audioTrackPublications } = room.localParticipant;
    const isMissing = needsMicRepublish({
      quiereElMicro: this.isMicrophoneWanted,
      microEncendido: isMicrophoneEnabled,
      pistasDeAudio: audioTrackPublications.size,
    });
    // One that is still opening is tried again by itself.
    if (!isMissing || this.isMicrophoneOpening) return;
    const { departures } = this;
    await this.openMicrophone(room, () => departures !== this.departures);
  }

  private showMicrophone(isMicrophoneEnabled: boolean): void {
    this.isMicrophoneWanted = isMicrophoneEnabled;
    this.set({ isMicrophoneEnabled });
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
  private async toggle(change: (room: Room) => Promise<unknown>): Promise<void> {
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

/** Whoever is refused, or finds the room closed, needn't ask again. */
function isConnectionBroken(error: unknown): boolean {
  const { reasonName } = error as { reasonName?: string };
  return (
    errorName(error) === CONNECTION_BROKE &&
    !['NotAllowed', 'LeaveRequest', 'ServiceNotFound'].includes(reasonName ?? '')
  );
}
