import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { cpSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';

const root = fileURLToPath(new URL('..', import.meta.url));

/** Takes a moment, and leaves a package that looks whole also when it is interrupted. */
const NPM = `#!/bin/sh
echo "$1 begins" >> log
mkdir -p node_modules/better-sqlite3-multiple-ciphers
echo 'module.exports = class {}' > node_modules/better-sqlite3-multiple-ciphers/index.js
while [ ! -e go ]; do sleep 0.05; done
echo "$1 ends" >> log
`;

let checkout: string;
beforeEach(() => {
  checkout = mkdtempSync(join(tmpdir(), 'tavio-checkout-'));
  for (const file of ['scripts/setup.mjs', 'shell/engine/engineNames.json', 'package-lock.json']) {
    cpSync(join(root, file), join(checkout, file));
  }
  mkdirSync(join(checkout, 'bin'));
  const present = '#!/bin/sh\necho here\n';
  const names = ['chromium', 'fc-list', 'ffmpeg', 'python3', 'make', 'g++', 'apt-get'];
  const programs = { npm: NPM, ...Object.fromEntries(names.map((name) => [name, present])) };
  for (const [name, text] of Object.entries(programs)) {
    writeFileSync(join(checkout, 'bin', name), text, { mode: 0o755 });
  }
});
afterEach(() => rmSync(checkout, { recursive: true, force: true }));

function start() {
  const run = "import('./scripts/setup.mjs').then((it) => it.setUp({ virtualDesktop: false }))";
  const path = [join(checkout, 'bin'), process.env.PATH].join(delimiter);
  return spawn(process.execPath, ['-e', run], {
    cwd: checkout,
    env: { ...process.env, PATH: path },
    stdio: ['ignore', 'ignore', 'pipe'],
  });
}

const log = () => readFileSync(join(checkout, 'log'), 'utf8').trim().split('\n');

it('installs from scratch after an interruption, once the interrupted installation has ended', async () => {
  const first = start();
  await vi.waitFor(() => expect(log()).toEqual(['ci begins']), 10_000);
  first.kill('SIGKILL');
  const second = start();
  const [words] = await once(second.stderr, 'data');
  expect(String(words)).toContain('waiting');
  expect(log()).toEqual(['ci begins']);

  writeFileSync(join(checkout, 'go'), '');
  expect(await once(second, 'exit')).toEqual([0, null]);
  expect(log()).toEqual(['ci begins', 'ci ends', 'ci begins', 'ci ends']);

  // What is whole is only brought up to date.
  expect(await once(start(), 'exit')).toEqual([0, null]);
  writeFileSync(join(checkout, 'package-lock.json'), '{}');
  expect(await once(start(), 'exit')).toEqual([0, null]);
  expect(log().slice(4)).toEqual(['install begins', 'install ends']);
});
