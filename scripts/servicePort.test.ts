import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { choosePort } from './servicePort';

it('stays with a checkout until somebody else has it', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tavio-port-'));
  const file = join(folder, 'port');
  const first = await choosePort(file, 0);
  expect(await choosePort(file, 0)).toBe(first);

  const other = createServer().listen(first, '127.0.0.1');
  await once(other, 'listening');
  const waiting = choosePort(file, 60_000);
  other.close();
  expect(await waiting).toBe(first);

  const stranger = createServer().listen(first, '127.0.0.1');
  await once(stranger, 'listening');
  const second = await choosePort(file, 0);
  expect(second).not.toBe(first);
  stranger.close();
  expect(await choosePort(file, 0)).toBe(second);
  rmSync(folder, { recursive: true });
});
