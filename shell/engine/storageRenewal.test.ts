import { existsSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { createStorageRenewal } from './storageRenewal';

const ITEMS = { theme: 'dark' };

let profile: string;
let storage: string;

beforeEach(() => {
  profile = mkdtempSync(join(tmpdir(), 'tavio-renewal-'));
  storage = join(profile, 'Default', 'Local Storage');
  mkdirSync(storage, { recursive: true });
});

afterEach(() => rmSync(profile, { recursive: true }));

/** As after a start: only the disk remembers. */
const renewal = () => createStorageRenewal(profile);

it('makes the files anew only once their items are kept, however often it is killed', async () => {
  await renewal().keep(async () => ITEMS);
  await renewal().renew();
  await renewal().plan();
  await renewal().renew();
  expect([existsSync(storage), renewal().keptItems()]).toEqual([true, undefined]);

  await renewal().keep(async () => ITEMS);
  await renewal().renew();
  expect([existsSync(storage), renewal().keptItems()]).toEqual([false, ITEMS]);

  // The pages have them again; later files are none of its business.
  mkdirSync(storage);
  await renewal().keep(async () => ITEMS);
  await renewal().renew();
  expect([existsSync(storage), renewal().keptItems()]).toEqual([true, undefined]);
});
