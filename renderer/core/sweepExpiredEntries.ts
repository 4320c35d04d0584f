/** What a page keeps of one meeting begins so; nobody else ever takes it away. */
const ENTRY_PREFIX = 'tavio.reunion.';
const STAMP_PREFIX = 'tavio.reunion-desde.';
const LIFETIME_MS = 30 * 24 * 60 * 60_000;

/** Takes away what has lain in the local storage for too long. Answers how many entries went. */
export function sweepExpiredEntries(now = Date.now()): number {
  let count = 0;
  try {
    const names = Object.keys(localStorage).filter((key) => key.startsWith(ENTRY_PREFIX));
    for (const name of names.map((key) => key.slice(ENTRY_PREFIX.length))) {
      const stamp = localStorage.getItem(STAMP_PREFIX + name);
      if (stamp === null) {
        localStorage.setItem(STAMP_PREFIX + name, String(now));
      } else if (!(now <= Number(stamp) + LIFETIME_MS)) {
        localStorage.removeItem(ENTRY_PREFIX + name);
        localStorage.removeItem(STAMP_PREFIX + name);
        count += 1;
      }
    }
  } catch {
    // A storage that can't be used has nothing to sweep.
  }
  return count;
}
