import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { noticeStore } from '../../core/notices';
import { formatClock } from '../../core/times';
import { EMOJI_CATEGORIES } from './emojis';
import {
  activeTypers,
  attachmentExpiry,
  formatBytes,
  getFileOpener,
  parseMeetingTyping,
  parseMessageMetadata,
  saveWithDialog,
  summarizeTypers,
  updateTypers,
} from './index';

const host = globalThis as { desktopApi?: unknown };

beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
});
afterEach(() => {
  vi.restoreAllMocks();
  host.desktopApi = undefined;
  noticeStore.getState().ocultar();
});

it.each([
  [undefined, ''],
  [0, ''],
  [Number.NaN, ''],
  [1023, '1023 B'],
  [1536, '1.5 KB'],
  [1_048_576, '1 MB'],
  [3 * 1024 ** 4, '3072 GB'],
])('writes %s bytes as "%s"', (bytes, text) => expect(formatBytes(bytes)).toBe(text));

it('writes seconds as a clock', () => {
  expect([65.9, 3, -1, 3600].map(formatClock)).toEqual(['1:05', '0:03', '0:00', '60:00']);
});

const DAY_MS = 86_400_000;
it.each([
  [2.1 * DAY_MS, false, { estado: 'caduca-pronto', dias: 3 }],
  [3 * DAY_MS, false, { estado: 'caduca-pronto', dias: 3 }],
  [3 * DAY_MS + 1, false, { estado: 'vigente' }],
  [3 * DAY_MS + 1, true, { estado: 'caducado' }],
  [0, false, { estado: 'caducado' }],
  [undefined, false, { estado: 'sin-fecha' }],
])('knows how a file with %s ms left stands', (left, isExpired, state) => {
  const now = 1_800_000_000_000;
  expect(attachmentExpiry(left === undefined ? left : now + left, now, isExpired)).toEqual(state);
});

it.each([
  ['{"duration":3}', { duration: 3 }],
  ['{broken', null],
  ['7', null],
  ['  ', null],
  [null, null],
])('reads the metadata %s', (text, value) => expect(parseMessageMetadata(text)).toEqual(value));

describe('saving a file', () => {
  const save = () => saveWithDialog('file:///m/a.pdf', 'a.pdf', 'Test', 'No se pudo');
  const notice = () => noticeStore.getState().aviso?.mensaje;

  it.each([
    [{ success: true, savedPath: '/home/a.pdf' }, 'guardado', undefined],
    [{ success: false, notFound: true }, 'no-esta', undefined],
    [{ success: false, canceled: true }, 'cancelado', undefined],
    [{ success: false, error: 'ENOSPC' }, 'fallo', 'No se pudo'],
    [new Error('The window is closing'), 'fallo', 'No se pudo'],
  ])('makes of %s "%s"', async (answer, result, told) => {
    const saveFileDialog = vi.fn(async (_file: object) => {
      if (answer instanceof Error) throw answer;
      return answer;
    });
    host.desktopApi = { saveFileDialog };
    expect(await save()).toBe(result);
    expect(notice()).toBe(told);
    expect(saveFileDialog.mock.calls[0]?.[0]).toMatchObject({ sourcePath: '/m/a.pdf' });
  });

  it('tells a window without the dialog apart', async () => {
    expect(await save()).toBe('sin-dialogo');
    expect(notice()).toBeUndefined();
  });
});

it('opens files with the system, or downloads what is on the web', async () => {
  const openFileWithSystem = vi.fn(async () => ({ success: true }));
  host.desktopApi = { openFileWithSystem };
  const native = getFileOpener();
  expect(native?.handsItToTheSystem).toBe(true);
  await native?.open('/m/a.pdf', 'a.pdf');
  expect(openFileWithSystem).toHaveBeenCalledWith('/m/a.pdf');

  host.desktopApi = undefined;
  const clicked = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockReturnValue();
  const page = getFileOpener();
  expect(page?.handsItToTheSystem).toBe(false);
  expect(await page?.open('/etc/passwd')).toEqual({
    success: false,
    error: 'NOT_A_DOWNLOADABLE_URL',
  });
  expect(clicked).not.toHaveBeenCalled();
  expect(await page?.open('HTTPS://files.example/a', 'a.pdf')).toEqual({ success: true });
  expect(clicked.mock.instances[0]).toMatchObject({ download: 'a.pdf' });
  expect(document.querySelector('a')).toBeNull();
  expect(getFileOpener(undefined, false)).toBeNull();
});

it('keeps who is typing for five seconds after the last sign', () => {
  const sign = (id: string, desde: number) => ({ id, nombre: id, desde });
  const typers = updateTypers([sign('ana', 0), sign('luis', 1000)], sign('ana', 2000), true, 2000);
  expect(typers).toEqual([sign('luis', 1000), sign('ana', 2000)]);
  expect(activeTypers(typers, 5999, 'ana')).toEqual([sign('luis', 1000)]);
  expect(activeTypers(typers, 6000, 'me')).toEqual([sign('ana', 2000)]);
  expect(updateTypers(typers, sign('ana', 6000), false, 6000)).toEqual([]);
});

it('takes signs of typing only from the meeting itself', () => {
  const payload = { meeting_id: 'm1', user_id: 'ana', username: 7 };
  expect(parseMeetingTyping(payload, 'm1', 5)).toEqual({ id: 'ana', nombre: '', desde: 5 });
  expect(parseMeetingTyping(payload, 'm2', 5)).toBeNull();
  expect(parseMeetingTyping({ meeting_id: 'm1' }, 'm1', 5)).toBeNull();
  expect(parseMeetingTyping(null, 'm1', 5)).toBeNull();
});

it.each([
  [[], { que: 'nadie' }],
  [['Ana'], { que: 'uno', nombre: 'Ana' }],
  [['Ana', ''], { que: 'dos', nombre: 'Ana', otro: 'Alguien' }],
  [['Ana', '', 'Luis'], { que: 'varios', cuantos: 3 }],
])('sums up %j', (names, summary) => {
  const typers = names.map((nombre) => ({ nombre }));
  expect(summarizeTypers(typers, 'Alguien')).toEqual(summary);
});

it('offers every emoji once', () => {
  const all = EMOJI_CATEGORIES.flatMap(({ emojis }) => emojis);
  expect(EMOJI_CATEGORIES.map(({ emojis }) => emojis.length)).toEqual([
    80, 40, 30, 40, 60, 60, 50, 70,
  ]);
  expect(new Set(all).size).toBe(430);
});
