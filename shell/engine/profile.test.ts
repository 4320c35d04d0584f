import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  rmSync,
  statfsSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { hostname, tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { forgetSession, prepareProfile } from './profile';

let home: string;

beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'tavio-profile-'));
  vi.stubEnv('XDG_CONFIG_HOME', join(home, 'config'));
  vi.stubEnv('XDG_CACHE_HOME', join(home, 'cache'));
  vi.stubEnv('XDG_RUNTIME_DIR', home);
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

it.each([
  ['another computer', 'old-name', false],
  ['this computer', hostname(), true],
])("removes the engine's lock of %s", async (_whose, holder, stays) => {
  const names = ['SingletonLock', 'SingletonCookie', 'SingletonSocket'];
  symlinkSync(`${holder}-4711`, join(home, 'SingletonLock'));
  for (const name of names.slice(1)) symlinkSync('/nowhere', join(home, name));
  await prepareProfile(home);
  expect(readdirSync(home).filter((name) => names.includes(name))).toEqual(
    stays ? names.toSorted() : [],
  );
});

it('keeps the open pages off the disk, and forgets them with the engine', async () => {
  vi.stubEnv('XDG_RUNTIME_DIR', undefined);
  const place = join(home, 'Default', 'Sessions');
  await prepareProfile(home);
  const folder = readlinkSync(place);
  expect(folder).toMatch(/^\/dev\/shm\//);
  expect(statSync(folder).mode & 0o077).toBe(0);
  await prepareProfile(home);
  expect(existsSync(folder)).toBe(false);
  const next = readlinkSync(place);
  await forgetSession(home);
  expect([place, next].map(existsSync)).toEqual([false, false]);
  vi.stubEnv('XDG_RUNTIME_DIR', home);
  await prepareProfile(home);
  expect(statSync(place).isFile()).toBe(statfsSync(home).type !== statfsSync('/dev/shm').type);
  await forgetSession(home);
});

it('starts where the memory takes no folder, and keeps the open pages off the disk there', async () => {
  // Nobody can make a folder in a file, not even the administrator.
  const memory = join('/dev/shm', basename(home));
  writeFileSync(memory, '');
  vi.stubEnv('XDG_RUNTIME_DIR', memory);
  try {
    await prepareProfile(home);
    expect(statSync(join(home, 'Default', 'Sessions')).isFile()).toBe(true);
  } finally {
    rmSync(memory);
  }
});
