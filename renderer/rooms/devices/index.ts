export type { AudioDevice } from './deviceNames';
export * from './fingerprints';
export { type AudioDevices, useAudioDevices } from './useAudioDevices';
