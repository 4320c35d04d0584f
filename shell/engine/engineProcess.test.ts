import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, it } from 'vitest';
import { startEngine } from './engineProcess';

const folder = mkdtempSync(join(tmpdir(), 'tavio-engine-'));

afterEach(() => rmSync(folder, { recursive: true, force: true }));

it("gives the engine's own reason when it can't start", async () => {
  const program = join(folder, 'chromium');
  const words = ['a warning', '[1:FATAL:host.cc(126)] No usable sandbox!', '#0 0x55d0'];
  writeFileSync(program, `#!/bin/sh\nprintf '%s\\n' '${words.join("' '")}' >&2\nexit 1\n`, {
    mode: 0o755,
  });
  const start = { program, profile: join(folder, 'profile'), display: ':9', pagePort: 1 };
  await expect(
    startEngine({ ...start, address: 'http://tavio.localhost/', onSpawn() {} }),
  ).rejects.toThrow("Chromium can't start. [1:FATAL:host.cc(126)] No usable sandbox!");
});
