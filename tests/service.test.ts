import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { Agent, fetch } from 'undici';
import { expect, it } from 'vitest';
import { readCertificate } from '../service/http';

it('shows guests their page also when it is started by hand', async () => {
  const data = mkdtempSync(join(tmpdir(), 'tavio-service-'));
  const program = fileURLToPath(new URL('../service/main.ts', import.meta.url));
  const options = ['--port', '0', '--data', data, '--empty'];
  const service = spawn(process.execPath, ['--import', 'tsx', program, ...options], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const ended = once(service, 'exit');
  try {
    const [words] = await once(service.stdout, 'data');
    const dispatcher = new Agent({ connect: { ca: readCertificate() } });
    const [origin = ''] = /https:\S+/.exec(String(words)) ?? [];
    const page = await fetch(`${origin}/j/123456789`, { dispatcher });
    expect(page.headers.get('Content-Type')).toContain('text/html');
  } finally {
    service.kill();
    await ended;
    rmSync(data, { recursive: true });
  }
});
