import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { startEngine } from './engineProcess';

let folder: string;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'tavio-engine-'));
});

afterEach(() => rmSync(folder, { recursive: true, force: true }));

const FATAL = '[1:FATAL:host.cc(126)] No usable sandbox!';
const POLICY = 'DevTools remote debugging is disallowed by the system admin.';

it.each([
  ['ends at once', ['a warning', FATAL, '#0 0x55d0'], 'exit 1', 500, FATAL],
  ['never answers', ['a warning', 'a last word'], 'exec sleep 100', 500, 'a last word'],
  // Nobody waits for its answer.
  ['may not be driven', [POLICY, 'more'], 'exec sleep 100', undefined, `${POLICY} (policy "Remote`],
])(
  "gives the engine's own reason when it %s",
  async (_fault, words, end, longestSilenceMs, reason) => {
    const program = join(folder, 'chromium');
    writeFileSync(program, `#!/bin/sh\nprintf '%s\\n' '${words.join("' '")}' >&2\n${end}\n`, {
      mode: 0o755,
    });
    const start = { program, profile: join(folder, 'profile'), display: ':9', pagePort: 1 };
    const address = 'http://tavio.localhost/';
    await expect(
      startEngine({ ...start, address, onSpawn() {}, longestSilenceMs }),
    ).rejects.toThrow(`Chromium can't start. ${reason}`);
  },
);
