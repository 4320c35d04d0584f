/// <reference path="../../../node_modules/@breezystack/lamejs/type.d.ts" />
import { Mp3Encoder } from '@breezystack/lamejs';

/** Ample for speech on one channel. */
const KILOBITS_PER_SECOND = 64;

export interface Sound {
  /** Samples from -1 to 1, for each channel. */
  channels: Float32Array[];
  /** In hertz. */
  sampleRate: number;
}

/** The parts of an MP3 file with one channel. */
export function encodeMp3({ channels, sampleRate }: Sound): Uint8Array[] {
  const encoder = new Mp3Encoder(1, sampleRate, KILOBITS_PER_SECOND);
  return [encoder.encodeBuffer(toWholeNumbers(mixToMono(channels))), encoder.flush()];
}

export function mixToMono(channels: Float32Array[]): Float32Array {
  const [first = new Float32Array(), ...others] = channels;
  if (others.length === 0) return first;
  return first.map(
    (sample, at) =>
      others.reduce((sum, channel) => sum + (channel[at] ?? 0), sample) / channels.length,
  );
}

function toWholeNumbers(samples: Float32Array): Int16Array {
  // Not with `Int16Array.from`, which takes ten times as long.
  return new Int16Array(samples.map((sample) => Math.max(-1, Math.min(1, sample)) * 0x7fff));
}
