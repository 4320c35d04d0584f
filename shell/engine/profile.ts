import { mkdir, readFile, rm, rmdir, stat, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { dirname, join, relative } from 'node:path';
import { withPreferences } from './switches';

/** What the engine keeps of the pages that were open: typed texts, addresses, and who has which picture. */
const TRACES = [
  'Default/Favicons',
  'Default/History',
  'Default/Sessions_Encrypted',
  'Default/Shortcuts',
  'Default/Top Sites',
  'Default/Visited Links',
  'segmentation_platform',
  // The last one: what stands in its place tells that the others have gone.
  'Default/Sessions',
];

/**
 * Makes the engine's folder ready for a start. Nothing that a person writes or sees may lie open beside
 * the encrypted database. Only while the engine isn't running: it writes the preferences when it ends.
 */
export async function prepareProfile(profile: string): Promise<void> {
  await mkdir(join(profile, 'Default'), { recursive: true, mode: 0o700 });
  await Promise.all([
    keepNoTraces(profile),
    finishEmptyingCache(profile),
    removeCacheOfBefore(profile),
    writePreferences(profile),
  ]);
}

/**
 * Noted before it begins, so that the next start does what this one could not finish. Without a way to
 * do it now, it is left to that start as a whole.
 */
export async function emptyCache(profile: string, empty?: () => Promise<void>): Promise<void> {
  await writeFile(join(profile, CACHE_TO_EMPTY), '');
  if (!empty) return;
  await empty();
  await rm(join(profile, CACHE_TO_EMPTY), { force: true });
}

const CACHE_TO_EMPTY = 'cache-to-empty';

async function finishEmptyingCache(profile: string): Promise<void> {
  if (!(await isFile(join(profile, CACHE_TO_EMPTY)))) return;
  await emptyCache(profile, () =>
    rm(join(profile, 'Default', 'Cache'), { recursive: true, force: true }),
  );
}

/**
 * For a profile in the folder of a person's settings, the engine chose a place of its own for the pictures
 * that it fetched.
 */
async function removeCacheOfBefore(profile: string): Promise<void> {
  const { XDG_CONFIG_HOME, XDG_CACHE_HOME } = process.env;
  const place = relative(XDG_CONFIG_HOME || join(homedir(), '.config'), profile);
  if (place.startsWith('..')) return;
  const cache = join(XDG_CACHE_HOME || join(homedir(), '.cache'), place);
  await rm(cache, { recursive: true, force: true });
  // Only when nothing else lies in it.
  await rmdir(dirname(cache)).catch(() => {});
}

/** No switch turns these off. What can't be a file or a folder of the engine stays empty. */
async function keepNoTraces(profile: string): Promise<void> {
  const sessions = join(profile, 'Default', 'Sessions');
  if (await isFile(sessions)) return;
  for (const name of TRACES) {
    await rm(join(profile, name), { recursive: true, force: true });
    await rm(join(profile, `${name}-journal`), { force: true });
  }
  await mkdir(join(profile, 'Default', 'Favicons'));
  await writeFile(join(profile, 'Default', 'Sessions_Encrypted'), '');
  await writeFile(sessions, '');
}

async function isFile(path: string): Promise<boolean> {
  try {
    return (await stat(path)).isFile();
  } catch {
    return false;
  }
}

async function writePreferences(profile: string): Promise<void> {
  const file = join(profile, 'Default', 'Preferences');
  let existing = {};
  try {
    existing = JSON.parse(await readFile(file, 'utf8'));
  } catch {
    // The first start, or a file that was cut off: the engine would begin anew as well.
  }
  await writeFile(file, JSON.stringify(withPreferences(existing)), { mode: 0o600 });
}
