export type { AudioDevice } from './deviceNames';
export * from './fingerprints';
export type { AudioLevel } from './levelMeter';
export { type AudioDevices, useAudioDevices } from './useAudioDevices';
