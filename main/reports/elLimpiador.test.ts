import { describe, expect, it } from 'vitest';
import { elLimpiador } from './elLimpiador';

describe('elLimpiador', () => {
  it('removes content wherever it stands and keeps the rest in order', () => {
    const report = {
      level: 'error',
      extra: {
        arguments: ['Fallo al guardar', { id: 7, text: 'hola Ana', ok: true, none: null }],
        sender_display_name: 'Ana',
        ORIGINAL_NAME: { nested: 'foto.png' },
        filename: 'foto.png',
        context: 'kept',
      },
    };
    expect(JSON.stringify(elLimpiador(report))).toBe(
      JSON.stringify({
        level: 'error',
        extra: {
          arguments: ['Fallo al guardar', { id: 7, text: '[quitado]', ok: true, none: null }],
          sender_display_name: '[quitado]',
          ORIGINAL_NAME: '[quitado]',
          filename: '[quitado]',
          context: 'kept',
        },
      }),
    );
  });

  it('hides what only its key tells to be a secret', () => {
    const headers = { Authorization: 'Bearer Xabc', accessToken: 'Xabc', tokenType: 'Xabc' };
    expect(elLimpiador({ headers })).toEqual({
      headers: {
        Authorization: 'Bearer [oculto:79e5]',
        accessToken: '[oculto:79e5]',
        tokenType: 'Xabc',
      },
    });
  });

  it.each([
    ['/opt/app/src/main', 'src/main'],
    ['C:\\app\\build\\main', 'build\\main'],
    ['/home/ana/tavio/main/reports/informes.ts', 'main/reports/informes.ts'],
    ['build/main.js', 'build/main.js'],
    ['/opt/mysrc/rebuild.js', '/opt/mysrc/rebuild.js'],
    ['node:internal/process', 'node:internal/process'],
  ])('shortens the file name %s of a stack frame', (filename, shortened) => {
    const report = { frames: [{ filename, lineno: 3 }] };
    expect(elLimpiador(report)).toEqual({ frames: [{ filename: shortened, lineno: 3 }] });
  });

  it('reduces the addresses of the request and of the breadcrumbs', () => {
    const data = { url: 'https://host/users/7?q=ana', to: '/chat/7', from: '', status: 500 };
    const reduced = { url: 'https://host/users/:x?q', to: '/chat/:x', from: '', status: 500 };
    const report = {
      request: { url: 'https://host/a/b?email=ana' },
      breadcrumbs: [{ category: 'fetch', level: 'info', data }],
    };
    expect(elLimpiador(report)).toEqual({
      request: { url: 'https://host/a/:x?email' },
      breadcrumbs: [{ category: 'fetch', level: 'info', data: reduced }],
    });
    expect(elLimpiador({ breadcrumbs: { values: [{ data }] } })).toEqual({
      breadcrumbs: { values: [{ data: reduced }] },
    });
  });

  it('keeps of the console only warnings and worse', () => {
    const breadcrumbs = ['debug', 'info', 'warning', 'error', 'fatal', undefined].map((level) => ({
      category: 'console',
      level,
    }));
    expect(elLimpiador({ breadcrumbs })).toEqual({ breadcrumbs: breadcrumbs.slice(2, 5) });
  });

  it('takes the time off a message that came from a log line', () => {
    const line = '[09:05:03.042] [NETWORK] Fallo';
    const report = { message: line, logentry: { formatted: line, message: '[09:05:03] Fallo' } };
    expect(elLimpiador(report)).toEqual({
      message: '[NETWORK] Fallo',
      logentry: { formatted: '[NETWORK] Fallo', message: 'Fallo' },
    });
  });

  it('stops below the twelfth level, so that a cycle ends', () => {
    const nest = (levels: number): unknown => (levels === 0 ? 'Xabc' : { in: nest(levels - 1) });
    expect(JSON.stringify(elLimpiador(nest(12)))).toContain('"Xabc"');
    expect(JSON.stringify(elLimpiador(nest(13)))).toContain('"[demasiado hondo]"');
    const cycle: Record<string, unknown> = {};
    cycle.self = cycle;
    expect(JSON.stringify(elLimpiador(cycle))).toContain('"[demasiado hondo]"');
  });
});
