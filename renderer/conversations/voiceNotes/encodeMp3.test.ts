import { expect, it } from 'vitest';
import { encodeMp3, mixToMono } from './encodeMp3';

it('averages the channels', () => {
  const left = new Float32Array([0.5, -1, 0]);
  const right = new Float32Array([0.25, 1, -0.5]);
  expect(mixToMono([left, right])).toEqual(new Float32Array([0.375, 0, -0.25]));
  expect(mixToMono([left])).toBe(left);
});

it('makes MP3 frames on one channel', () => {
  const sampleRate = 48_000;
  const tone = new Float32Array(sampleRate).map((_empty, at) => Math.sin(at / 20) * 2);
  const [frames = new Uint8Array(), rest] = encodeMp3({ channels: [tone, tone], sampleRate });
  const [sync, version, , mode = 0] = new Uint8Array(frames.buffer);
  expect([sync, version]).toEqual([0xff, 0xfb]);
  expect(mode >> 6).toBe(3);
  const bytes = frames.length + (rest?.length ?? 0);
  expect(bytes / 8000).toBeCloseTo(1, 0);
});
