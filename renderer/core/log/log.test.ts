import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createLogger, logger, summariseForLog } from './index';

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 0, 2, 9, 5, 3, 42) });
});

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it.each([
  ['texts and numbers', ['hola', 7], []],
  ['a record', [{ text: 'hola' }], ['{text: <texto 4>}']],
  ['an error beside a record', [new Error('x'), { ids: [1, 2] }], ['{ids: [2]}']],
  ['two records', [{ a: 1 }, [1, 2, 3]], ['{a: 1} [3]']],
])('prints a warning with %s', (_name, details, summary) => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  logger.network.warn('[Avatar] No se pudo cargar la imagen:', ...details);
  const line = '[09:05:03.042] [NETWORK] [WARN] [Avatar] No se pudo cargar la imagen:';
  expect(warn.mock.lastCall).toEqual([line, ...details, ...summary]);
});

it('keeps summaries short', () => {
  const error = vi.spyOn(console, 'error').mockReturnValue();
  const record = Object.fromEntries(
    Array.from({ length: 15 }, (_, at) => [`${at}`.repeat(40), at]),
  );
  logger.general.error('x', record);
  expect(error.mock.lastCall?.at(-1)).toHaveLength(300);
  expect(summariseForLog(record, 1)).toMatch(/, \+3}$/);
});

it('stays silent below its threshold, and when it is turned off', () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  const info = vi.spyOn(console, 'info').mockReturnValue();
  logger.call.info('x');
  logger.call.log('x');
  createLogger('X', { enabled: false, level: 'debug' }).warn('x');
  expect([...warn.mock.calls, ...info.mock.calls]).toEqual([]);
  createLogger('X', { enabled: true, level: 'info' }).log('x');
  expect(info).toHaveBeenCalledOnce();
});

it.each([
  [
    { user: { name: 'Ana', id: 7 }, list: [1, 2, 3], ok: true, when: { a: { b: 1 } } },
    '{user: {name: <texto 3>, id: 7}, list: [3], ok: true, when: {a: {…}}}',
  ],
  [
    { a: null, b: undefined, c: 7n, d: () => 1, e: Symbol('s') },
    '{a: null, b: undefined, c: 7n, d: <función>, e: <símbolo>}',
  ],
  [{ failure: new RangeError('y'.repeat(200)) }, `{failure: RangeError: ${'y'.repeat(108)}}`],
  [{}, '{}'],
  [
    new Proxy(
      {},
      {
        ownKeys: () => {
          throw new Error('closed');
        },
      },
    ),
    '{?}',
  ],
])('shows the shape of a value and none of its texts', (value, summary) => {
  expect(summariseForLog(value, 2)).toBe(summary);
});
