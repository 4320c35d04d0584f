import { once } from 'node:events';
import { createServer, type RequestListener, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { Agent, buildConnector, fetch } from 'undici';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { createFakeShell } from '../../shell/fakeShell';
import { registerLinkPreviews } from '.';
import { internet, type Network } from './publicFetch';

const PUBLIC = '93.184.216.34';
const REFUSED = { success: false, error: 'DESTINO_NO_PERMITIDO' };

let server: Server;
let sites: Record<string, RequestListener>;
/** The addresses of each name, one list for each time it is asked; the last one stays. */
let names: Record<string, string[][]>;
let lookups: string[];
let requests: string[];

/** All of it lives in one server of this computer, whatever address a connection goes to. */
const testInternet: Network = {
  async resolve(hostName) {
    lookups.push(hostName);
    const answers = names[hostName] ?? [[PUBLIC]];
    const addresses = answers.length > 1 ? answers.shift() : answers[0];
    return (addresses ?? []).map((address) => ({ address, family: address.includes(':') ? 6 : 4 }));
  },
  connectTo(addresses) {
    expect(addresses.map(({ address }) => address)).toEqual([PUBLIC]);
    const port = String((server.address() as AddressInfo).port);
    const connect = buildConnector({});
    return (options, callback) => connect({ ...options, hostname: '127.0.0.1', port }, callback);
  },
};

beforeAll(async () => {
  server = createServer((request, response) => {
    const host = request.headers.host ?? '';
    requests.push(`${host}${request.url}`);
    const site = sites[host] ?? ((_request, unknown) => unknown.writeHead(404).end());
    site(request, response);
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
});

afterAll(() => {
  server.closeAllConnections();
  server.close();
});

beforeEach(() => {
  sites = {};
  names = {};
  lookups = [];
  requests = [];
  for (const level of ['warn', 'error'] as const) {
    vi.spyOn(console, level).mockImplementation(() => undefined);
  }
});

afterEach(() => vi.restoreAllMocks());

function ask(
  channel: 'fetch-link-preview' | 'download-preview-image',
  address: string,
  serviceOrigin?: string,
) {
  const shell = createFakeShell();
  registerLinkPreviews(shell, { network: testInternet, serviceOrigin });
  return shell.ask(shell.windows.create(), channel, address);
}

function page(html: string, type = 'text/html; charset=utf-8'): RequestListener {
  return (_request, response) => response.writeHead(200, { 'content-type': type }).end(html);
}

function redirect(location: string): RequestListener {
  return (_request, response) => response.writeHead(302, { location }).end();
}

function sendEndlessly(response: ServerResponse, type: string): void {
  response.writeHead(200, { 'content-type': type });
  const piece = Buffer.alloc(65_536, 'a');
  const send = () => {
    while (!response.destroyed && response.write(piece));
  };
  response.on('drain', send);
  send();
}

describe('the card of a page', () => {
  it('is found where an address with accents leads, however that is written', async () => {
    const asBytes = Buffer.from('/menú').toString('latin1');
    sites['bar.example'] = (request, response) => {
      if (request.url === '/menu') return redirect(asBytes)(request, response);
      page(`<title>${decodeURI(request.url ?? '')}</title>`)(request, response);
    };
    expect(await ask('fetch-link-preview', 'http://bar.example/menu')).toMatchObject({
      data: { title: '/menú' },
    });
  });

  it('shows what the page says about itself, at the address where it was found', async () => {
    sites['www.news.example'] = redirect('http://news.example/today');
    sites['news.example'] = page(`
      <title>Fallback</title>
      <meta content='Cats &amp; dogs > birds' property='og:title'>
      <meta name="description" content=" All&nbsp;about them ">
      <link rel="shortcut icon" href="/icon.png">
      <meta property="og:image" content="../cat.png">`);
    expect(await ask('fetch-link-preview', 'http://www.news.example/')).toEqual({
      success: true,
      data: {
        url: 'http://news.example/today',
        title: 'Cats & dogs > birds',
        description: 'All about them',
        image: 'http://news.example/cat.png',
        domain: 'news.example',
      },
    });
  });

  it('takes the title element and the icon where the page names nothing better', async () => {
    sites['plain.example'] = page(`
      <svg><title>Plain</title></svg><title>Not this</title> nor this
      <meta property="og:title" content=" "><link rel="icon" href="data:,"><link rel="icon" href="i">`);
    const answer = await ask('fetch-link-preview', 'http://plain.example/a/b');
    expect(answer).toMatchObject({
      data: { title: 'Plain', image: 'http://plain.example/a/i' },
    });
  });

  it('reads a page in its own character set', async () => {
    const html =
      '<meta http-equiv=x content="text/html; charset=windows-1252"><title>Ma\xf1ana</title>';
    sites['old.example'] = (_request, response) => {
      response.writeHead(200, { 'content-type': 'text/html' }).end(Buffer.from(html, 'latin1'));
    };
    const answer = await ask('fetch-link-preview', 'http://old.example/');
    expect(answer).toMatchObject({ data: { title: 'Mañana' } });
  });

  it('is the file itself for a link that leads to no page', async () => {
    sites['files.example'] = (_request, response) => sendEndlessly(response, 'image/png');
    const url = 'http://files.example/cat.png';
    expect(await ask('fetch-link-preview', url)).toEqual({
      success: true,
      data: { url, image: url, domain: 'files.example' },
    });
  });

  it.each<[string, RequestListener]>([
    ['fails', (_request, response) => response.writeHead(500).end('<title>Oops</title>')],
    [
      'breaks off',
      (_request, response) => response.writeHead(200).write('<title>') && response.destroy(),
    ],
    ['sends data without end', (_request, response) => sendEndlessly(response, 'text/html')],
    ['is no page, though it says so', page('\x89PNG\0<title>Picture</title>')],
    ['redirects without end', redirect('http://bad.example/')],
    ['stops talking', (_request, response) => response.writeHead(200).write('<title>Wait')],
  ])('has only the address when the site %s', { timeout: 15_000 }, async (_what, site) => {
    sites['bad.example'] = site;
    expect(await ask('fetch-link-preview', 'http://bad.example/')).toEqual({
      success: true,
      data: { url: 'http://bad.example/', domain: 'bad.example' },
    });
  });

  it('is none of a network that shows its own page to whoever has not signed in there', async () => {
    sites['bar.example'] = page('<title>Welcome to our hotel</title>');
    const url = 'http://bar.example/';
    const nowhere = 'https://127.0.0.1:1';
    expect(await ask('fetch-link-preview', url, nowhere)).toEqual({
      success: true,
      data: { url, domain: 'bar.example' },
    });
    const service = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
    expect(await ask('fetch-link-preview', url, service)).toMatchObject({
      data: { title: 'Welcome to our hotel' },
    });
  });

  it('is not held up by a page of a million elements in each other', async () => {
    const icons = '<link rel="icon" href="data:,">'.repeat(100_000);
    sites['long.example'] = page(`<title>${'Long '.repeat(1e6)}</title>${icons}`);
    const long = await ask('fetch-link-preview', 'http://long.example/');
    expect(long).toMatchObject({ data: { title: expect.stringMatching(/^Long .{1,1995}$/) } });

    sites['deep.example'] = page(`${'<b>'.repeat(1e6)}${'</i>'.repeat(1e6)}<title>Deep</title>`);
    const answer = await ask('fetch-link-preview', 'http://deep.example/');
    expect(answer).toMatchObject({ data: { title: 'Deep' } });
  });
});

describe('the picture of a card', () => {
  const largest = Buffer.alloc(5_242_880, 1);
  it.each<[string, RequestListener, object]>([
    [
      'of the greatest size is handed over',
      (_request, response) =>
        response.writeHead(200, { 'content-type': 'image/png; q=1' }).end(largest),
      { success: true, base64: largest.toString('base64'), mimeType: 'image/png' },
    ],
    [
      'without a type counts as a photo',
      (_request, response) => response.end('photo'),
      { success: true, base64: 'cGhvdG8=', mimeType: 'image/jpeg' },
    ],
    [
      'without end is refused',
      (_request, response) => sendEndlessly(response, 'image/png'),
      { success: false, error: 'TAMANO' },
    ],
    ['that is empty is refused', page('', 'image/png'), { success: false, error: 'TAMANO' }],
    ['that is a page is refused', page('<p>'), { success: false, error: 'NO_ES_IMAGEN' }],
    [
      'that is a page under the type of a picture is refused',
      page('\n<!DOCTYPE html><script>', 'image/png'),
      { success: false, error: 'NO_ES_IMAGEN' },
    ],
    [
      'that is gone is refused',
      (_request, response) => response.writeHead(410).end('gone'),
      { success: false, error: 'HTTP_410' },
    ],
    [
      'that breaks off is refused',
      (request) => request.destroy(),
      { success: false, error: 'FALLO' },
    ],
  ])('%s', async (_what, site, answer) => {
    sites['pictures.example'] = site;
    expect(await ask('download-preview-image', 'http://pictures.example/p')).toEqual(answer);
  });
});

describe.each(['fetch-link-preview', 'download-preview-image'] as const)('%s', (channel) => {
  it.each([
    'ftp://news.example/',
    'file:///etc/passwd',
    'not an address',
    'http://localhost:8080/',
    'http://printer.LOCAL/',
    'http://nas.home.arpa/',
    'http://10.1.2.3/',
    'http://172.20.0.1/',
    'http://169.254.169.254/latest/meta-data',
    'http://2130706433/',
    'http://[::1]/',
    'http://[fd12:3456::1]/',
    'http://[::ffff:7f00:1]/',
  ])('asks nobody about %s', async (address) => {
    expect(await ask(channel, address)).toEqual(REFUSED);
    expect(lookups).toEqual([]);
  });

  it.each([
    ['resolves to a private address besides a public one', [PUBLIC, '192.168.1.1']],
    ['resolves to a private address written as IPv6', ['::ffff:127.0.0.1']],
    ['resolves to nothing', []],
  ])('refuses a name that %s', async (_what, addresses) => {
    names['home.example'] = [addresses];
    expect(await ask(channel, 'http://home.example/')).toEqual(REFUSED);
    expect(requests).toEqual([]);
  });

  it.each(['http://home.example/', 'http://127.0.0.1/', 'file:///etc/passwd'])(
    'refuses a redirect to %s',
    async (target) => {
      names['home.example'] = [['127.0.0.1']];
      sites['news.example'] = redirect(target);
      expect(await ask(channel, 'http://news.example/')).toEqual(REFUSED);
      expect(requests).toEqual(['news.example/']);
    },
  );

  it('tests a name again for every connection, and connects to what it tested', async () => {
    names['fickle.example'] = [[PUBLIC], ['127.0.0.1']];
    sites['fickle.example'] = redirect('/again');
    expect(await ask(channel, 'http://fickle.example/')).toEqual(REFUSED);
    expect(requests).toEqual(['fickle.example/']);
    expect(lookups).toEqual(['fickle.example', 'fickle.example']);
  });
});

it('reaches the given address without looking the name up', async () => {
  sites['unknown.invalid'] = page('hello');
  const { port } = server.address() as AddressInfo;
  sites[`unknown.invalid:${port}`] = page('hello');
  const connect = internet.connectTo([{ address: '127.0.0.1', family: 4 }]);
  const answer = await fetch(`http://unknown.invalid:${port}/`, {
    dispatcher: new Agent({ connect }),
  });
  expect(await answer.text()).toBe('hello');
});
