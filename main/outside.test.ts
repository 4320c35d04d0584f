import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';

const asked: string[] = [];
const server = createServer((_request, response) => response.end('here'));
server.on('connect', ({ url = '' }, line) => {
  asked.push(url);
  line.end('HTTP/1.1 502 Bad Gateway\r\n\r\n');
});

beforeAll(async () => {
  await once(server.listen(0, '127.0.0.1'), 'listening');
});

afterAll(() => {
  server.close();
  vi.unstubAllEnvs();
});

it("goes by the computer's proxy, but to the computer itself directly", async () => {
  const host = `127.0.0.1:${(server.address() as AddressInfo).port}`;
  vi.stubEnv('http_proxy', host);
  vi.stubEnv('https_proxy', host);
  const { fetch, sendUpload } = await import('./outside');
  await expect(fetch('https://updates.example/linux.json')).rejects.toThrow();
  await expect(sendUpload('https://api.example/jobs', { method: 'PUT' })).rejects.toThrow();
  expect(asked).toEqual(['updates.example:443', 'api.example:443']);

  expect(await (await fetch(`http://${host}/`)).text()).toBe('here');
  const { body } = await sendUpload(`http://${host}/`, { method: 'PUT' });
  expect(await body.text()).toBe('here');
  expect(asked).toHaveLength(2);
});
