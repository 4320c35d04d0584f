import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, describe, expect, it, vi } from 'vitest';
import { createFakeShell } from '../../shell/fakeShell';
import { elLimitador } from './elLimitador';
import { createInformes, filterReport, registerErrorReports } from './informes';

afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllEnvs();
});

describe('Informes', () => {
  it('sends nothing and says so without a collector', async () => {
    const { shell, page, informes } = register('');
    expect(await informes.start()).toBe(false);
    expect(await shell.ask(page, 'informes:estado')).toEqual({
      hayDondeMandarlos: false,
      enviando: false,
    });
  });

  it('sends errors of the console and of the pages without secrets and without content', async () => {
    const collector = await startCollector();
    vi.stubEnv('GLITCHTIP_DSN', ` http://publicKey@127.0.0.1:${collector.port}/7 `);
    for (const level of ['error', 'warn', 'info'] as const) {
      vi.spyOn(console, level).mockImplementation(() => undefined);
    }
    const { shell, page, informes } = register('http://publicKey@127.0.0.1:1/1');
    expect(await Promise.all([informes.start(), informes.start()])).toEqual([true, true]);
    expect(await shell.ask(page, 'informes:estado')).toEqual({
      hayDondeMandarlos: true,
      enviando: true,
    });

    console.warn('Aviso', { text: 'SECRETO-aviso' });
    console.info('SECRETO-info');
    const failure = Object.assign(
      new Error('Falló https://host/j?t=SECRETO-invitation', {
        cause: new TypeError('password="SECRETO uno dos"'),
      }),
      { config: { Authorization: 'Bearer SECRETO-token' } },
    );
    console.error('❌ [MAIN] No se envió', failure, { body: 'SECRETO-body', kept: 'visible' });
    const [report] = await collector.reports(1);
    expect(report).toMatchObject({
      level: 'error',
      release: '1.0.47',
      environment: 'produccion',
      exception: { values: [{ type: 'TypeError' }, { type: 'Error' }] },
      breadcrumbs: [{ message: expect.stringContaining('Aviso') }],
    });
    expect(JSON.stringify(report)).toContain('visible');

    shell.fire('page-report', page, {
      kind: 'unhandled-rejection',
      name: 'RangeError',
      message: 'access_token: SECRETO-page',
      stack: 'RangeError: no\n    at load (http://tavio.localhost/assets/index.js:3:14)',
      address: 'http://tavio.localhost/index.html?token=SECRETO-query#/chat/SECRETO',
      contexts: { react: { caption: 'SECRETO-caption', componentStack: 'at Chat' } },
    });
    const [, pageReport] = await collector.reports(2);
    expect(pageReport).toMatchObject({
      request: { url: 'http://tavio.localhost/index.html?token' },
      contexts: { react: { caption: '[quitado]', componentStack: 'at Chat' } },
      exception: {
        values: [{ type: 'RangeError', stacktrace: { frames: [{ function: 'load', lineno: 3 }] } }],
      },
    });

    expect(collector.received()).not.toContain('SECRETO');
    await collector.stop();
  });
});

describe('filterReport', () => {
  function createFilter() {
    const clock = { nowMs: 1_000_000 };
    const limiter = elLimitador(() => clock.nowMs);
    const extra: Record<string, unknown> = { kept: 1 };
    const send = (message: string, level = 'error') =>
      filterReport({ message, level, extra }, limiter);
    return { clock, send };
  }

  it('lets one report of a kind leave in a minute and then tells how many it held back', () => {
    const { clock, send } = createFilter();
    expect(send('a')?.extra).toEqual({ kept: 1 });
    expect([send('a'), send('a')]).toEqual([null, null]);
    clock.nowMs += 59_999;
    expect(send('a')).toBeNull();
    clock.nowMs += 1;
    expect(send('a')?.extra).toEqual({ kept: 1, veces_que_se_repitio: 3 });
    clock.nowMs += 60_000;
    expect(send('a')?.extra).toEqual({ kept: 1 });
  });

  it('lets 30 reports in all leave in a minute, not counting what is no error', () => {
    const { clock, send } = createFilter();
    expect(send('only a warning', 'warning')).toBeNull();
    const passed = Array.from({ length: 40 }, (_, index) => send(`kind ${index}`)).filter(Boolean);
    expect(passed).toHaveLength(30);
    clock.nowMs -= 3_600_000;
    expect(send('after the clock was set back')).not.toBeNull();
  });

  it('counts the repeats of at most 200 kinds and forgets the rarest', () => {
    const { clock, send } = createFilter();
    for (let index = 0; index < 30; index++) send(`first ${index}`);
    send('kind 0');
    for (let index = 0; index <= 200; index++) send(`kind ${index}`);
    clock.nowMs += 60_000;
    const repeatsOf = (kind: string) => send(kind)?.extra.veces_que_se_repitio;
    expect(['kind 0', 'kind 1', 'kind 2', 'kind 200'].map(repeatsOf)).toEqual([2, undefined, 1, 1]);
  });

  it('drops a report that cannot be cleaned', () => {
    const logged = vi.spyOn(console, 'error').mockImplementation(() => undefined);
    const extra = {
      get broken(): string {
        throw new Error('no');
      },
    };
    expect(filterReport({ extra }, elLimitador(Date.now))).toBeNull();
    expect(logged).toHaveBeenCalledOnce();
  });
});

function register(buildDsn: string) {
  vi.spyOn(console, 'log').mockImplementation(() => undefined);
  const shell = createFakeShell();
  const informes = createInformes(shell.app, buildDsn);
  registerErrorReports(shell, { informes });
  return { shell, informes, page: shell.windows.create() };
}

/** Takes envelopes as the real one does: a line of headers, then a header and a payload for each item. */
async function startCollector() {
  const envelopes: string[] = [];
  const server = createServer(async (request, response) => {
    let body = '';
    for await (const chunk of request.setEncoding('utf8')) body += chunk;
    envelopes.push(`${request.url}\n${body}`);
    response.end('{}');
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  return {
    port: (server.address() as AddressInfo).port,
    received: () => envelopes.join('\n'),
    async reports(count: number) {
      await vi.waitFor(() => expect(envelopes).toHaveLength(count), { timeout: 5_000 });
      return envelopes.map((envelope) => JSON.parse(envelope.split('\n')[3] ?? ''));
    },
    stop() {
      server.closeAllConnections();
      return new Promise((resolve) => server.close(resolve));
    },
  };
}
