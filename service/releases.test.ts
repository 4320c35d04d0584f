import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startTestService, type TestService } from './testing';

const folder = mkdtempSync(join(tmpdir(), 'tavio-releases-'));
let service: TestService;

beforeAll(async () => {
  mkdirSync(join(folder, 'releases'));
  writeFileSync(join(folder, 'releases', 'linux-x64.json'), '{"release":{}}');
  writeFileSync(join(folder, 'secret'), 'not for the feed');
  service = await startTestService({ releasesFolder: join(folder, 'releases') });
});

afterAll(async () => {
  await service.close();
  rmSync(folder, { recursive: true, force: true });
});

it('serves the release feed to everyone, and nothing outside of it', async () => {
  const release = await service.request('GET', '/releases/linux-x64.json');
  expect([release.status, release.body.toString()]).toEqual([200, '{"release":{}}']);
  for (const path of ['none.json', '..%2Fsecret', '%2e%2e%2fsecret', '.%2F..']) {
    expect((await service.request('GET', `/releases/${path}`)).status).toBe(404);
  }
});
