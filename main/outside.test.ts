import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { createServer as createTlsServer } from 'node:https';
import { type AddressInfo, createServer as createSocksServer } from 'node:net';
import { fileURLToPath } from 'node:url';
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';

const asked: string[] = [];
const server = createServer((_request, response) => response.end('here'));
server.on('connect', ({ url = '' }, line) => {
  asked.push(url);
  line.end('HTTP/1.1 502 Bad Gateway\r\n\r\n');
});

beforeAll(async () => {
  await once(server.listen(0, '127.0.0.1'), 'listening');
});

beforeEach(() => {
  vi.resetModules();
  asked.length = 0;
});

afterEach(() => vi.unstubAllEnvs());

afterAll(() => server.close());

it("goes by the computer's proxy, but to the computer itself directly", async () => {
  const host = `127.0.0.1:${(server.address() as AddressInfo).port}`;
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

it.each([true, false])(
  "goes through a company's proxy that opens TLS, if the company is trusted here: %s",
  async (isTrusted) => {
    const files = fileURLToPath(new URL('./outside.test.pem', import.meta.url));
    const pair = readFileSync(files, 'utf8');
    const opened = createTlsServer({ key: pair, cert: pair }, (_request, answer) =>
      answer.end('opened on the way'),
    );
    const proxy = createServer().on('connect', (_request, line) => {
      line.write('HTTP/1.1 200 OK\r\n\r\n');
      opened.emit('connection', line);
    });
    await once(proxy.listen(0, '127.0.0.1'), 'listening');
    vi.stubEnv('https_proxy', `http://127.0.0.1:${(proxy.address() as AddressInfo).port}`);
    vi.stubEnv('SSL_CERT_FILE', isTrusted ? files : '/nowhere');
    const { fetch } = await import('./outside');
    const answer = fetch('https://updates.example/linux.json').then((page) => page.text());
    if (isTrusted) expect(await answer).toBe('opened on the way');
    else await expect(answer).rejects.toThrow();
    proxy.close();
  },
);

it('has a socks proxy look up the names', async () => {
  const said: Buffer[] = [];
  const proxy = createSocksServer((line) => {
    line.on('error', () => {});
    line.on('data', (part) => {
      said.push(part);
      // No password is needed; then it can't be reached.
      line.write(
        said.length === 1 ? Buffer.from([5, 0]) : Buffer.from([5, 4, 0, 1, 0, 0, 0, 0, 0, 0]),
      );
    });
  });
  await once(proxy.listen(0, '127.0.0.1'), 'listening');
  vi.stubEnv('https_proxy', `socks5h://127.0.0.1:${(proxy.address() as AddressInfo).port}`);
  const { fetch } = await import('./outside');
  await expect(fetch('https://updates.example/linux.json')).rejects.toThrow();
  expect(String(said[1])).toContain('updates.example');
  proxy.close();
});

it.each(['', 'none, thanks', 'ftp://127.0.0.1:1', 'http://'])(
  'goes directly with the proxy "%s", and never by that of other addresses',
  async (proxy) => {
    vi.stubEnv('https_proxy', proxy);
    vi.stubEnv('http_proxy', `http://127.0.0.1:${(server.address() as AddressInfo).port}`);
    const { fetch } = await import('./outside');
    await expect(fetch('https://updates.invalid/')).rejects.toMatchObject({
      cause: { code: expect.stringMatching(/^(ENOTFOUND|EAI_AGAIN)$/) },
    });
    expect(asked).toEqual([]);
  },
);
