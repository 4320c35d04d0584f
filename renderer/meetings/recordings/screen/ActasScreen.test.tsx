import { act } from 'react';
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import texts from '../../../../locales/es.json';
import { AppConfigProvider } from '../../../core/configuration';
import { AUTH_TOKEN_KEY } from '../../../core/constants';
import { i18nReady } from '../../../core/language';
import { noticeStore } from '../../../core/notices';
import { storage } from '../../../core/storage';
import { fakeService, type OpenedScreen, openScreen, signInAs } from '../../../core/testing';
import { forgetRecordings } from '../forgetRecordings';
import { RecordingUploader } from '../upload';
import { ActasScreen } from './ActasScreen';
import { formatClock, recordingTimeLine, serverActasLanguages } from './texts';
import { withLength } from './withLength';

const { list, jobs, languages, confirm } = texts.actas;

let rows: object[];
let service: ReturnType<typeof fakeService>;
let screen: OpenedScreen;
const actas = {
  tamano: vi.fn(async () => ({ success: true, bytes: 10 })),
  leerRango: async () => ({ success: true, bytes: new Uint8Array(), total: 0 }),
  guardarElActa: vi.fn(async () => ({ success: false, canceled: true })),
};
const db = {
  run: async () => ({ success: true, data: { changes: 1 } }),
  all: async (sql: string) => ({ success: true, data: /WHERE state/.test(sql) ? [] : rows }),
};

beforeAll(async () => void (await i18nReady));

beforeEach(() => {
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  vi.stubGlobal('desktopApi', { actas, db });
  storage.setItem(AUTH_TOKEN_KEY, 'token');
  service = fakeService();
  const names = { es: { name: 'Español' }, en: { name: 'English' } };
  service.replies['GET /get-config-mobile'] = { body: { languages: names } };
  rows = [];
});

afterEach(async () => {
  await screen?.unmount();
  forgetRecordings();
  noticeStore.setState({ aviso: null });
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

const open = async () => {
  screen = await openScreen(
    <AppConfigProvider>
      <ActasScreen />
    </AppConfigProvider>,
  );
};
const row = (id: number, fields: object) => ({
  id,
  file_path: '/r.webm',
  name: `R${id}`,
  duration_seconds: 150,
  bytes: 10,
  state: 'guardada',
  ...fields,
});
const notice = () => noticeStore.getState().aviso?.mensaje;

it.each([
  ['NO_SPEECH', texts.actas.serverErrors.NO_SPEECH, 0],
  ['UPLOAD_EXPIRED', texts.actas.serverErrors.UPLOAD_EXPIRED, 1],
  ['TOO_LONG', 'La grabación pasa de la duración máxima (240 min).', 0],
  ['CHECK_FAILED', list.refusal.CHECK_FAILED, 1],
  ['Server: down. Sorry', 'Server: down. Sorry', 1],
  ['NEW_CODE', 'NEW_CODE', 1],
])('says what %s means, and offers another try where one may help', async (code, text, buttons) => {
  rows = [row(1, { state: 'fallida', failure_reason: code })];
  await open();
  await screen.reads(text);
  expect(screen.findAll(list.retry)).toHaveLength(buttons);
});

it('says of a recording whose sound is gone that it is, and not that it is kept here', async () => {
  actas.tamano.mockResolvedValueOnce({ success: true, bytes: 0 });
  rows = [row(1, {})];
  await open();
  await screen.reads(list.audioGone);
  expect(screen.text()).not.toContain(list.states.guardada);
  expect(screen.find(list.play).disabled).toBe(true);
  expect(screen.findAll(list.order)).toEqual([]);
});

it('tells who records of the recording that ended with its page', async () => {
  rows = [row(1, { state: 'grabando' }), row(2, {})];
  await RecordingUploader.cerrarLoQueQuedoAbierto();
  expect(notice()).toBe(`R1 · ${list.states.guardada}`);
});

it('asks for the languages, and tells when the sound is gone meanwhile', async () => {
  rows = [row(1, {})];
  await open();
  await screen.reads('3 min');
  await screen.press(list.order);
  await screen.press('1');
  const next = screen.find(texts.common.next);
  expect(next.disabled).toBe(true);
  expect(screen.text()).toContain(languages.errors.faltan_idiomas);
  const choice = screen.container.querySelector('select');
  if (!choice) throw new Error('There is no choice of languages');
  await act(async () => {
    choice.value = 'es';
    choice.dispatchEvent(new Event('change', { bubbles: true }));
  });
  const click = (element: Element | null, detail: number) =>
    act(async () => {
      element?.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, detail }));
    });
  await click(next, 1);
  await click(screen.container.querySelector('[type=checkbox]'), 2);
  expect(screen.text()).toContain(`${confirm.actaIn}Español`);
  expect(screen.find(confirm.send).disabled).toBe(true);
  await act(async () => screen.container.querySelector<HTMLElement>('[type=checkbox]')?.click());
  actas.tamano.mockResolvedValueOnce({ success: true, bytes: 0 });
  await screen.press(confirm.send);
  await vi.waitFor(() => expect(notice()).toBe(list.audioGone));
  expect(service.count('POST /jobs')).toBe(0);
});

it('keeps what is typed over a look at the other tab, and says that its list could not be read', async () => {
  rows = [row(1, {})];
  service.replies['GET /jobs'] = { status: 403 };
  await open();
  await screen.type(texts.actas.record.namePlaceholder, 'Feria');
  await screen.reads(list.states.guardada);
  await screen.press(list.addNote);
  await screen.type(list.notePlaceholder, 'Stands');
  await screen.press(texts.actas.tabs.jobs);
  await screen.reads(texts.bloqueos.error);
  service.replies['GET /jobs'] = { body: { jobs: [] } };
  await screen.press(texts.common.retry);
  await screen.reads(jobs.empty);
  await screen.press(texts.actas.tabs.recordings);
  expect(screen.find(texts.actas.record.namePlaceholder).value).toBe('Feria');
  expect(screen.find(list.notePlaceholder).value).toBe('Stands');
});

it('calls a failed job like its recording, which has forgotten it', async () => {
  rows = [row(1, { name: 'Ventas/Compras' })];
  const job = { id: 7, name: 'Ventas-Compras.webm', state: 'failed' };
  service.replies['GET /jobs'] = { body: { jobs: [job] } };
  await open();
  await screen.press(texts.actas.tabs.jobs);
  await vi.waitFor(() => expect(screen.findAll(jobs.remove)).toHaveLength(1));
  const shown = screen.find(jobs.remove).closest('li');
  expect(shown?.querySelector('h3')?.textContent).toBe('Ventas/Compras');
});

it('saves the minutes as Markdown where there is no PDF, and hides a job for good', async () => {
  const acta = { step: 'ready' };
  const job = { id: 7, name: 'Feria', state: 'done', with_acta: true, acta };
  service.replies['GET /jobs'] = { body: { jobs: [job] } };
  await open();
  await screen.press(texts.actas.tabs.jobs);
  await screen.reads(jobs.acta.ready);
  await screen.press(jobs.download);
  await vi.waitFor(() => expect(notice()).toBe(texts.actas.acta.downloadFailed));
  const answers = [{ status: 404 }, { body: {} }];
  service.replies['GET /jobs/7/result'] = () => answers.shift() ?? {};
  noticeStore.setState({ aviso: null });
  await screen.press(jobs.download);
  await vi.waitFor(() =>
    expect(actas.guardarElActa.mock.lastCall).toEqual([btoa('{}'), 'Feria.md']),
  );
  expect(notice()).toBeUndefined();
  await screen.press(jobs.remove);
  expect(screen.text()).toContain(jobs.empty);
  await screen.unmount();
  service.replies['GET /jobs'] = { body: { jobs: [job], next: '7' } };
  await open();
  await screen.press(texts.actas.tabs.jobs);
  await vi.waitFor(() => expect(service.count('GET /jobs')).toBe(2));
  await screen.reads(jobs.loadMore);
  expect(screen.findAll(jobs.download)).toHaveLength(0);
});

it('leads from a recording to its minutes, also behind the first page and off the list', async () => {
  rows = [row(1, { state: 'lista', job_id: 7 }), row(2, { state: 'encargada', job_id: 8 })];
  const ready = { state: 'done', with_acta: true, acta: { step: 'ready' } };
  const pages = [
    { jobs: [{ id: 30, state: 'running' }], next: '30' },
    { jobs: [{ id: 8, name: 'Ocho', ...ready }], next: '8' },
    { jobs: [{ id: 7, name: 'Siete', ...ready }], next: null },
  ];
  service.replies['GET /jobs'] = () => ({ body: pages.shift() });
  await open();
  // One of the recordings waits for a job of the second page.
  await vi.waitFor(() => expect(service.count('GET /jobs')).toBe(2));
  await screen.press(list.states.lista);
  const found = () => document.activeElement?.closest('li');
  await vi.waitFor(() => expect(found()?.textContent).toMatch(/^R1/));
  expect(service.count('GET /jobs')).toBe(3);
  const [, hide] = found()?.querySelectorAll('button') ?? [];
  await act(async () => hide?.click());
  await screen.press(texts.actas.tabs.recordings);
  await screen.press(list.states.lista);
  expect(found()?.textContent).toMatch(/^R1/);
});

it('offers nobody the minutes of somebody who has signed out meanwhile', async () => {
  signInAs('ana');
  const job = { id: 7, name: 'Feria', state: 'done', with_acta: true, acta: { step: 'ready' } };
  service.replies['GET /jobs'] = { body: { jobs: [job] } };
  await open();
  await screen.press(texts.actas.tabs.jobs);
  await screen.reads(jobs.acta.ready);
  service.replies['GET /jobs/7/result'] = () => {
    signInAs('berta');
    return { body: {} };
  };
  actas.guardarElActa.mockClear();
  await screen.press(jobs.download);
  await vi.waitFor(() => expect(screen.find(jobs.download).disabled).toBe(false));
  expect([actas.guardarElActa.mock.calls, notice()]).toEqual([[], undefined]);
});

it('writes times and languages as people read them', () => {
  expect([59, 3600, 3725].map(formatClock)).toEqual(['0:59', '1:00:00', '1:02:05']);
  const id = new Date(2026, 8, 29, 23, 50).getTime();
  const say = (key: string) => key;
  expect(recordingTimeLine({ id, duracion: 1200 }, say as never, 'es')).toBe(
    '29 sept 2026 · 23:50 – 00:10 (actas.list.nextDay)',
  );
  const offered = {
    zh: { name: ' 中文 ' },
    'pt-BR': {},
    XX: { name: 'no' },
    de: { name: 'Deutsch' },
  };
  expect(
    serverActasLanguages(offered)
      .map(({ name }) => name)
      .sort(),
  ).toEqual(['Deutsch', 'pt-BR', '中文']);
});

it('tells the player how long a recording is', () => {
  const start = new Uint8Array([1, 0x15, 0x49, 0xa9, 0x66, 0x81, 7, 8]);
  const told = withLength(start, 2);
  expect([...told.subarray(5, 9), ...told.slice(-2)]).toEqual([0x8c, 0x44, 0x89, 0x88, 7, 8]);
  expect(new DataView(told.buffer).getFloat64(9)).toBe(2000);
  const other = new Uint8Array([1, 2, 3]);
  expect(withLength(other, 2)).toBe(other);
});
