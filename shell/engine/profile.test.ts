import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { prepareProfile } from './profile';

let home: string;

beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'tavio-profile-'));
  vi.stubEnv('XDG_CONFIG_HOME', join(home, 'config'));
  vi.stubEnv('XDG_CACHE_HOME', join(home, 'cache'));
});

afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(home, { recursive: true });
});

it('shows pages in their own size again to who has zoomed, and leaves other settings alone', async () => {
  const file = join(home, 'Default', 'Preferences');
  mkdirSync(join(home, 'Default'));
  const zoomed = { x: { 'tavio.localhost': { zoom_level: 1.2 } } };
  const before = { partition: { per_host_zoom_levels: zoomed, other: 1 }, browser: { other: 2 } };
  writeFileSync(file, JSON.stringify(before));
  await prepareProfile(home);
  expect(JSON.parse(readFileSync(file, 'utf8'))).toMatchObject({
    partition: { per_host_zoom_levels: {}, other: 1 },
    browser: { other: 2 },
  });
  expect(readFileSync(file, 'utf8')).not.toContain('zoom_level"');
});

it('removes the pictures that lay outside, and nothing of other programs', async () => {
  const picture = (...place: string[]) => {
    mkdirSync(join(home, ...place), { recursive: true });
    writeFileSync(join(home, ...place, 'picture'), '');
    return join(home, ...place, 'picture');
  };
  const own = picture('cache', 'Tavio', 'engine', 'Default', 'Cache');
  const foreign = picture('cache', 'engine');
  await prepareProfile(join(home, 'elsewhere', 'engine'));
  expect([own, foreign].map(existsSync)).toEqual([true, true]);
  await prepareProfile(join(home, 'config', 'Tavio', 'engine'));
  expect([own, foreign].map(existsSync)).toEqual([false, true]);
  expect(existsSync(join(home, 'cache', 'Tavio'))).toBe(false);
});
