import { logger } from '../../core/log';
import { type AudioDevice, type ConnectionType, listAudioDevices } from './deviceNames';
import { type AudioLevel, type LevelMeter, openLevelMeter } from './levelMeter';
import { playTestTone } from './testTone';

export interface AudioDeviceLists {
  inputs: AudioDevice[];
  outputs: AudioDevice[];
}

interface DevicePair {
  /** The microphone's. */
  id: string;
  input: AudioDevice;
  /** The loudspeaker of the same headset. */
  output?: AudioDevice;
  label: string;
  connectionType: ConnectionType;
}

type DevicesCallback = (inputs: AudioDevice[], outputs: AudioDevice[]) => void;
type LevelCallback = (level: AudioLevel) => void;

const LISTING_SHARED_MS = 100;

/** The microphones and loudspeakers of this computer, for the whole window. */
export class AudioDeviceService {
  private devices: AudioDeviceLists = { inputs: [], outputs: [] };
  private isPermitted = false;
  private asking: Promise<boolean> | undefined;
  private listing: Promise<AudioDeviceLists> | undefined;
  private readonly callbacks = new Set<DevicesCallback>();
  private readonly meters = new Map<string, LevelMeter>();
  /** Microphones that are just being opened. Who is taken out of here meanwhile isn't wanted any more. */
  private readonly starting = new Map<string, Promise<boolean>>();

  constructor() {
    navigator.mediaDevices?.addEventListener?.('devicechange', this.handleChange);
  }

  /** Whether the person lets Tavio use the microphone. After a refusal the next call asks again. */
  requestPermissions(): Promise<boolean> {
    if (this.isPermitted) return Promise.resolve(true);
    this.asking ??= this.askForMicrophone().finally(() => {
      this.asking = undefined;
    });
    return this.asking;
  }

  /** Callers at nearly the same moment share one answer. Fails when the system can't list devices. */
  getAllDevices(): Promise<AudioDeviceLists> {
    if (this.listing) {
      logger.audio.log('[AudioDeviceService] getAllDevices ya en progreso, reutilizando...');
      return this.listing;
    }
    return this.listDevices();
  }

  async getInputDevices(): Promise<AudioDevice[]> {
    return (await this.getAllDevices()).inputs;
  }

  async getOutputDevices(): Promise<AudioDevice[]> {
    return (await this.getAllDevices()).outputs;
  }

  /** Called at once with what is known, then at every change. Answers how to stop. */
  onDeviceChange(callback: DevicesCallback): () => void {
    this.callbacks.add(callback);
    const { inputs, outputs } = this.devices;
    if (inputs.length > 0 || outputs.length > 0) callback(inputs, outputs);
    return () => this.callbacks.delete(callback);
  }

  /** True while the microphone's level is measured. Of several callbacks the last one is told. */
  async startAudioLevelMonitoring(deviceId: string, callback: LevelCallback): Promise<boolean> {
    const underWay = this.starting.get(deviceId);
    if (underWay) {
      const isRunning = await underWay;
      const meter = this.meters.get(deviceId);
      if (meter) meter.callback = callback;
      return isRunning && meter !== undefined;
    }
    this.stopAudioLevelMonitoring(deviceId);
    const start: Promise<boolean> = openLevelMeter(deviceId, callback).then(
      (meter) => {
        const isWanted = this.starting.get(deviceId) === start;
        if (!isWanted) {
          meter.close();
          return false;
        }
        this.meters.set(deviceId, meter);
        meter.onEnded = () => void this.startAudioLevelMonitoring(deviceId, meter.callback);
        return true;
      },
      (error) => {
        logger.audio.error('[AudioDeviceService] Error iniciando monitorización:', deviceId, error);
        return false;
      },
    );
    this.starting.set(deviceId, start);
    try {
      return await start;
    } finally {
      if (this.starting.get(deviceId) === start) this.starting.delete(deviceId);
    }
  }

  stopAudioLevelMonitoring(deviceId: string): void {
    this.starting.delete(deviceId);
    this.meters.get(deviceId)?.close();
    this.meters.delete(deviceId);
  }

  stopAllMonitoring(): void {
    for (const deviceId of [...this.starting.keys(), ...this.meters.keys()]) {
      this.stopAudioLevelMonitoring(deviceId);
    }
  }

  /** False when no tone could be played at all. */
  testOutputDevice(deviceId: string): Promise<boolean> {
    return playTestTone(deviceId);
  }

  /** The loudspeaker of the same headset. */
  getSuggestedOutput(inputDeviceId: string): AudioDevice | undefined {
    const { inputs, outputs } = this.devices;
    const input = inputs.find(({ deviceId }) => deviceId === inputDeviceId);
    return input && outputs.find(({ groupId }) => groupId === input.groupId);
  }

  async getDevices(): Promise<DevicePair[]> {
    const { inputs } = await this.getAllDevices();
    return inputs.map((input) => ({
      id: input.deviceId,
      input,
      output: this.getSuggestedOutput(input.deviceId),
      label: input.label,
      connectionType: input.connectionType,
    }));
  }

  dispose(): void {
    this.stopAllMonitoring();
    this.callbacks.clear();
    navigator.mediaDevices?.removeEventListener?.('devicechange', this.handleChange);
  }

  private readonly handleChange = async () => {
    logger.audio.log('[AudioDeviceService] Cambio de dispositivos detectado');
    // Their names may open the microphone, also of a window that nobody sees.
    if (this.callbacks.size === 0) {
      this.devices = { inputs: [], outputs: [] };
      return;
    }
    try {
      // A listing from just before the change doesn't know of it.
      const { inputs, outputs } = await this.listDevices();
      for (const callback of this.callbacks) callback(inputs, outputs);
    } catch (error) {
      logger.audio.error('[AudioDeviceService] No se pudieron leer los dispositivos:', error);
    }
  };

  private async askForMicrophone(): Promise<boolean> {
    try {
      const stream = await navigator.mediaDevices.getUserMedia({ audio: true });
      for (const track of stream.getTracks()) track.stop();
      this.isPermitted = true;
    } catch (error) {
      logger.audio.error('[AudioDeviceService] Error solicitando permisos:', error);
    }
    return this.isPermitted;
  }

  private listDevices(): Promise<AudioDeviceLists> {
    const listing = this.readDevices();
    this.listing = listing;
    const endLater = () => {
      setTimeout(() => {
        if (this.listing === listing) this.listing = undefined;
      }, LISTING_SHARED_MS);
    };
    listing.then(endLater, endLater);
    return listing;
  }

  private async readDevices(): Promise<AudioDeviceLists> {
    await this.requestPermissions();
    const devices = await navigator.mediaDevices.enumerateDevices();
    this.devices = {
      inputs: listAudioDevices(devices, 'audioinput'),
      outputs: listAudioDevices(devices, 'audiooutput'),
    };
    return this.devices;
  }
}

export const audioDeviceService = new AudioDeviceService();
