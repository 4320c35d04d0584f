import { existsSync, readFileSync } from 'node:fs';
import { rename, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';

export type StoredItems = Record<string, string>;

/**
 * What is deleted from the pages' local storage stays in its files for long, such as the name and the
 * address of who signed out. No command makes the engine write them anew. So the files go as a whole
 * when the engine has ended, and the first page of the next start gets back what was still valid.
 */
export interface StorageRenewal {
  /** Something was deleted that shall not stay on the disk. */
  plan(): Promise<void>;
  /** Before the last page closes. */
  keep(readItems: () => Promise<StoredItems>): Promise<void>;
  /** Only while the engine isn't running. */
  renew(): Promise<void>;
  /** What a page gets whose storage is empty. */
  keptItems(): StoredItems | undefined;
}

export function createStorageRenewal(profile: string): StorageRenewal {
  const note = join(profile, 'storage-to-renew');
  const kept = join(profile, 'kept-storage.json');
  return {
    async plan() {
      await rm(kept, { force: true });
      await writeFile(note, '');
    },
    async keep(readItems) {
      if (!existsSync(note) && !existsSync(kept)) return;
      const items = await readItems();
      if (existsSync(note)) {
        await writeFile(`${kept}.new`, JSON.stringify(items), { mode: 0o600 });
        await rename(`${kept}.new`, kept);
      } else if (Object.keys(items).length > 0) {
        // They are in the storage again, which the engine saves as it ends.
        await rm(kept, { force: true });
      }
    },
    async renew() {
      // Without the items the next end has its turn.
      if (!existsSync(note) || !existsSync(kept)) return;
      await rm(join(profile, 'Default', 'Local Storage'), { recursive: true, force: true });
      await rm(note, { force: true });
    },
    keptItems() {
      try {
        return JSON.parse(readFileSync(kept, 'utf8'));
      } catch {
        return undefined;
      }
    },
  };
}
