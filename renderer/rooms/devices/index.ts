export { type AudioDevice, DEFAULT_DEVICE_ID } from './deviceNames';
export * from './fingerprints';
export { type AudioDevices, useAudioDevices } from './useAudioDevices';
