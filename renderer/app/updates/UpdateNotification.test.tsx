import { act } from 'react';
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import type { UpdateStatus } from '../../../bridge';
import { changeAppLanguage, i18nReady } from '../../core/language';
import { render } from '../../core/testing';
import { formatBytes, UpdateNotification } from './UpdateNotification';

const updater = {
  getVersion: vi.fn(async () => '1.0.0'),
  checkForUpdates: vi.fn(),
  downloadUpdate: vi.fn(),
  installUpdate: vi.fn(),
};
const info = { version: '1.1.0', releaseNotes: '<b>Más rápido</b>' };
let tell: (status: UpdateStatus) => void;
let page: Awaited<ReturnType<typeof render>>;

beforeAll(async () => {
  await i18nReady;
  await changeAppLanguage('es');
});

beforeEach(async () => {
  const onUpdateStatus = (listener: typeof tell) => {
    tell = listener;
    return () => {};
  };
  vi.stubGlobal('desktopApi', { updater: { ...updater, onUpdateStatus } });
  page = await render(<UpdateNotification />);
});

afterEach(async () => {
  await page.unmount();
  vi.unstubAllGlobals();
});

const arrive = (status: UpdateStatus) => act(async () => tell(status));
const buttons = () => [...page.container.querySelectorAll('button')];
const press = (name: string) =>
  act(async () =>
    buttons()
      .find((one) => one.textContent === name || one.title === name)
      ?.click(),
  );
const text = () => page.container.textContent;

it('leads from the news of a version to the restart into it', async () => {
  await arrive({ status: 'checking' });
  expect(text()).toBe('');
  await arrive({ status: 'available', info });
  expect(text()).toContain('Versión 1.1.0 (actual: 1.0.0)<b>Más rápido</b>');
  await press('Descargar');
  expect(updater.downloadUpdate).toHaveBeenCalledOnce();
  await arrive({
    status: 'downloading',
    progress: { percent: 49.6, transferred: 512, total: 1024, bytesPerSecond: 1024 ** 2 },
  });
  expect(text()).toContain('50%512 B / 1.0 KB1.0 MB/s');
  await arrive({ status: 'downloaded', info });
  await press('Reiniciar ahora');
  expect(updater.installUpdate).toHaveBeenCalledOnce();
});

it('comes back after it was put off only when there is something to decide', async () => {
  await arrive({ status: 'available', info });
  await press('Más tarde');
  await arrive({ status: 'error', error: 'Sin red' });
  expect(text()).toBe('');
  await arrive({ status: 'downloaded', info });
  expect(buttons().map((one) => one.textContent || one.title)).toEqual([
    'Cerrar',
    'Reiniciar ahora',
    'Más tarde',
  ]);
});

it('lets the person try again after a failure, but tells of no check that failed by itself', async () => {
  await arrive({ status: 'error', error: 'No way to the service' });
  expect(text()).toBe('');
  await arrive({ status: 'available', info });
  await arrive({ status: 'error', error: '' });
  expect(text()).toBe('Error de actualizaciónReintentar');
  await arrive({ status: 'error', error: 'The update is damaged', reason: 'damaged' });
  expect(text()).toContain('La actualización ha llegado dañada');
  await press('Reintentar');
  expect(updater.checkForUpdates).toHaveBeenCalledOnce();
});

it.each([
  [1023, '1023 B'],
  [1024, '1.0 KB'],
  [1024 ** 2, '1.0 MB'],
])('writes %d bytes as %s', (bytes, written) => {
  expect(formatBytes(bytes)).toBe(written);
});
