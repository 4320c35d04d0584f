import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createFakeShell } from '../shell/fakeShell';
import { registerGoogleLoopback } from './googleLoopback';

const AUTHORIZATION = 'https://accounts.example:8443/auth?state=s1';

beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => undefined);
  vi.spyOn(console, 'error').mockImplementation(() => undefined);
});

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

function register() {
  const shell = createFakeShell();
  registerGoogleLoopback(shell, { authorizationEndpoint: 'https://accounts.example:8443/auth' });
  const page = shell.windows.create();
  return {
    shell,
    async open(texts = { titulo: 'Listo', cuerpo: 'Vuelve a la aplicación.' }) {
      const answer = await shell.ask(page, 'google:abrir-bucle', texts);
      if (!answer.success) throw new Error(answer.error);
      return answer.volverA;
    },
    wait: (address = AUTHORIZATION) => shell.ask(page, 'google:esperar', address),
    cancel: () => shell.ask(page, 'google:cancelar'),
  };
}

const isListening = (address: string) =>
  fetch(address).then(
    () => true,
    () => false,
  );

it('opens the browser and hands over the address with which it comes back', async () => {
  const { shell, open, wait } = register();
  const volverA = await open({ titulo: '<b>"Listo" & ya</b>', cuerpo: 'Vuelve.' });
  expect(volverA).toMatch(/^http:\/\/127\.0\.0\.1:\d+$/);
  const outcome = wait();
  expect(shell.callsOf('system.openAddress')).toEqual([[AUTHORIZATION]]);

  for (const path of ['/favicon.ico', '/']) {
    expect((await fetch(volverA + path)).status).toBe(204);
  }
  const answer = await fetch(`${volverA}/back?code=4%2Fx&state=s1`);
  expect(answer.headers.get('content-type')).toBe('text/html; charset=utf-8');
  const page = await answer.text();
  expect(page).toContain('<h1>&lt;b&gt;&quot;Listo&quot; &amp; ya&lt;/b&gt;</h1>');
  expect(page).toContain('<p>Vuelve.</p>');

  expect(await outcome).toEqual({
    success: true,
    url: 'http://127.0.0.1/back?code=4%2Fx&state=s1',
  });
  expect(await isListening(volverA)).toBe(false);
  expect(await wait()).toEqual({ success: false, error: 'sin_bucle' });
});

it.each([
  'https://accounts.example/auth',
  'https://accounts.example:8443.evil.example/auth',
  'https://accounts.example:8443@evil.example/auth',
  'http://accounts.example:8443/auth',
  'file:///etc/passwd',
  'nothing',
])('never opens %s, and gives up', async (address) => {
  const { shell, open, wait } = register();
  const volverA = await open();
  expect(await wait(address)).toEqual({ success: false, error: 'url_no_valida' });
  expect(shell.callsOf('system.openAddress')).toEqual([]);
  expect(await isListening(volverA)).toBe(false);
  expect(await wait()).toEqual({ success: false, error: 'sin_bucle' });
});

it('has one attempt at a time, which the page can cancel', async () => {
  const { open, wait, cancel } = register();
  const first = await open();
  const firstOutcome = wait();
  const [second, third] = await Promise.all([open(), open()]);
  expect(await firstOutcome).toEqual({ success: false, error: 'CANCELADO' });
  const listening = await Promise.all([first, second, third].map(isListening));
  expect(listening.filter(Boolean)).toHaveLength(1);

  const lastOutcome = wait();
  expect(await cancel()).toEqual({ success: true });
  expect(await lastOutcome).toEqual({ success: false, error: 'CANCELADO' });
  expect(await cancel()).toEqual({ success: true });
});

it('gives up after five minutes', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const { open, wait } = register();
  const volverA = await open();
  const outcome = wait();
  vi.advanceTimersByTime(299_999);
  expect(await isListening(volverA)).toBe(true);
  vi.advanceTimersByTime(1);
  expect(await outcome).toEqual({ success: false, error: 'PLAZO_AGOTADO' });
  expect(await isListening(volverA)).toBe(false);
});

it('tells that no browser opened', async () => {
  const { shell, open, wait } = register();
  shell.computer.openAddressError = new Error('no browser');
  const volverA = await open();
  expect(await wait()).toEqual({ success: false, error: 'sin_navegador' });
  expect(await isListening(volverA)).toBe(false);
});
