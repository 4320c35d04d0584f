import { execFile } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import { expect, it, onTestFinished } from 'vitest';
import { createInstanceLock } from '../shell/desktop/instanceLock';

const script = fileURLToPath(new URL('./launch.ts', import.meta.url));

it('tells of a Tavio that stays open, and not of one that it ends', async () => {
  const userData = mkdtempSync(join(tmpdir(), 'tavio-launch-'));
  onTestFinished(() => rmSync(userData, { recursive: true, force: true }));
  const open = createInstanceLock(userData, []);
  await open.requestSingleInstanceLock();
  const received: string[][] = [];
  open.onSecondInstance((args) => received.push(args));

  const launch = async (...args: string[]) => {
    const run = promisify(execFile)(process.execPath, ['--import', 'tsx', script, ...args], {
      env: { ...process.env, TAVIO_USER_DATA: userData },
    });
    return (await run).stdout;
  };
  expect(await launch()).toContain('Tavio was open already');
  expect(await launch('--quit')).toBe('');
  expect(received).toEqual([[], ['--quit']]);
}, 40_000);
