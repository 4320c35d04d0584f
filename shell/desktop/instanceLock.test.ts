import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, rmSync, statSync, symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { fileURLToPath } from 'node:url';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createInstanceLock, handOverToOpen } from './instanceLock';

const script = fileURLToPath(new URL('./instanceLock.started.ts', import.meta.url));

let userData: string;
let starts: Start[];

interface Start {
  args: string[];
  /** Whether it holds the lock, then the arguments of later starts. */
  said: unknown[];
  beginToEnd(): void;
  end(signal: NodeJS.Signals): Promise<void>;
}

beforeEach(() => {
  // Longer than the path of a socket may be.
  userData = join(mkdtempSync(join(tmpdir(), 'tavio-lock-')), 'a-long-name/'.repeat(12));
  starts = [];
});

afterEach(async () => {
  await Promise.all(starts.map(({ end }) => end('SIGTERM')));
  rmSync(userData.slice(0, userData.indexOf('a-long-name')), { recursive: true, force: true });
});

it('leaves one of several starts at the same moment, also after the last one was killed', async () => {
  const first = start();
  await vi.waitFor(() => expect(first.said).toEqual([true]), { timeout: 10_000 });
  await first.end('SIGKILL');

  const together = ['a', 'b', 'c', 'd', 'e'].map((name) => start(name));
  await vi.waitFor(
    () => {
      const holders = together.filter(({ said }) => said[0] === true);
      const others = together.filter(({ said }) => said[0] === false);
      expect([holders.length, others.length]).toEqual([1, 4]);
      const handedOver = holders[0]?.said.slice(1).sort();
      expect(handedOver).toEqual(others.map(({ args }) => args));
    },
    { timeout: 20_000 },
  );
}, 40_000);

it('hands over long arguments whole, also those that come before anybody listens', async () => {
  const args = ['tavio://join/x?t=ñ%20"\n', '', 'x'.repeat(300_000)];
  const holder = createInstanceLock(userData, []);
  expect(await handOverToOpen(userData, args)).toBeNull();
  const beforeMs = Date.now();
  expect(await holder.requestSingleInstanceLock()).toBe(true);
  expect(statSync(join(userData, 'instance')).mode & 0o077).toBe(0);

  const later = createInstanceLock(userData, args);
  expect(await later.requestSingleInstanceLock()).toBe(false);
  const received: string[][] = [];
  holder.onSecondInstance((given) => received.push(given));
  expect(await later.requestSingleInstanceLock()).toBe(false);
  expect(await handOverToOpen(userData, args)).toBeGreaterThan(beforeMs - 1000);
  await vi.waitFor(() => expect(received).toEqual([args, args, args]));
});

it('leaves it to Tavio to say what is wrong with its folder', async () => {
  mkdirSync(userData, { recursive: true });
  // Not even root can enter it.
  symlinkSync('instance', join(userData, 'instance'));
  expect(await handOverToOpen(userData, [])).toBeNull();
});

it('opens after the end of one that is about to end, and hands nothing over to it', async () => {
  const ending = start();
  await vi.waitFor(() => expect(ending.said).toEqual([true]), { timeout: 10_000 });
  ending.beginToEnd();
  await vi.waitFor(() => expect(ending.said).toEqual([true, 'ending']), { timeout: 10_000 });
  expect(await handOverToOpen(userData, ['tavio://join/1'])).toBeNull();
  const next = createInstanceLock(userData, ['tavio://join/1']).requestSingleInstanceLock();
  await ending.end('SIGKILL');
  expect(await next).toBe(true);
  expect(ending.said).toEqual([true, 'ending']);
}, 40_000);

function start(...args: string[]): Start {
  const run = spawn(process.execPath, ['--import', 'tsx', script, userData, ...args], {
    stdio: ['pipe', 'pipe', 'inherit'],
  });
  const said: unknown[] = [];
  createInterface(run.stdout).on('line', (line) => said.push(JSON.parse(line)));
  const ended = once(run, 'exit');
  const started: Start = {
    args,
    said,
    beginToEnd: () => void run.stdin.write('end'),
    async end(signal: NodeJS.Signals) {
      run.kill(signal);
      await ended;
    },
  };
  starts.push(started);
  return started;
}
