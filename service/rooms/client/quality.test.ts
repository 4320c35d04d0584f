import { ConnectionQuality } from '@livekit/protocol';
import { expect, it } from 'vitest';
import { createQualityWatch } from './quality';

it('tells how good a connection is, once for each change that lasts', () => {
  const told: string[] = [];
  const watch = createQualityWatch((quality) => told.push(ConnectionQuality[quality]));
  const report = (share: number, times: number) => {
    for (let time = 0; time < times; time++) watch.note(share);
    watch.tellChange();
  };
  report(0, 1);
  report(0.15, 1);
  expect(told).toEqual(['EXCELLENT']);
  report(0.15, 20);
  report(0.15, 1);
  report(0, 10);
  report(0, 30);
  expect(told).toEqual(['EXCELLENT', 'POOR', 'GOOD', 'EXCELLENT']);
  watch.tellAgain();
  watch.tellChange();
  expect(told).toHaveLength(5);
});
