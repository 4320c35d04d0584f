import { act } from 'react';
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { fileService } from '../../../conversations';
import { i18nReady } from '../../../core/language';
import { noticeStore } from '../../../core/notices';
import { markTokenRestored } from '../../../core/session';
import { fakeService, render } from '../../../core/testing';
import { clearMeetingFileInfoCache, type MeetingChatMessage } from '../service';
import { AdjuntoDeChat } from './AdjuntoDeChat';

const DAY_MS = 24 * 60 * 60 * 1000;
const INFO = 'GET /messaging/files/f1/info';
const MESSAGE = {
  id: 'one',
  meetingId: 'm1',
  author: { id: 'ana', name: 'Ana', kind: 'user' },
  attachment: { fileId: 'f1', name: '', size: 0, mimeType: '', url: '/api/messaging/files/f1' },
} as MeetingChatMessage & { attachment: NonNullable<MeetingChatMessage['attachment']> };

let service: ReturnType<typeof fakeService>;
const openFileWithSystem = vi.fn();
const download = vi.fn<typeof fileService.downloadFile>();

beforeAll(async () => {
  markTokenRestored();
  await i18nReady;
});
beforeEach(() => {
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  service = fakeService();
  vi.stubGlobal('desktopApi', { openFileWithSystem });
  vi.spyOn(fileService, 'downloadFile').mockImplementation(download);
});
afterEach(() => {
  clearMeetingFileInfoCache();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

const open = async (file: object) => {
  const described = { id: 'f1', file_name: 'plan.pdf', mime_type: 'application/pdf', ...file };
  service.replies[INFO] = { body: { file: described } };
  const page = await render(<AdjuntoDeChat message={MESSAGE} />);
  await act(() => vi.waitFor(() => expect(page.container.textContent).toContain('plan.pdf')));
  return page;
};

it.each([
  [{ file_size: 2048 }, '2'],
  [{ expires_at: Date.now() + 2.1 * DAY_MS }, 'Se borra en 3 días'],
  [{ expires_at: Date.now() + 9 * DAY_MS, is_expired: true }, 'Ya no está disponible'],
  [{ file_exists: false }, 'Ya no está disponible'],
])('says how long a file is there: %j', async (file, text) => {
  const { container, unmount } = await open(file);
  expect(container.textContent).toContain(text);
  await unmount();
});

it('fetches a file with the first press, opens it, and says what went wrong', async () => {
  const { container, unmount } = await open({});
  const press = () =>
    act(async () => container.querySelector<HTMLButtonElement>('.document-face')?.click());
  const notice = () => noticeStore.getState().aviso?.mensaje;

  download.mockResolvedValueOnce({ success: false, error: 'HTTP 500' });
  await press();
  expect(notice()).toBe('No se pudo descargar el archivo');
  download.mockResolvedValue({ success: true, localPath: '/media/plan.pdf' });
  openFileWithSystem.mockResolvedValueOnce({ success: false, error: 'EXTENSION_NO_PERMITIDA' });
  await press();
  expect(notice()).toContain('Por seguridad');
  openFileWithSystem.mockResolvedValueOnce({ success: false, notFound: true });
  await press();
  expect(notice()).toBe('Archivo no encontrado');
  expect(download).toHaveBeenCalledTimes(2);
  openFileWithSystem.mockResolvedValueOnce({ success: true });
  await press();
  expect(download).toHaveBeenCalledTimes(3);
  expect(openFileWithSystem).toHaveBeenLastCalledWith('/media/plan.pdf');
  await unmount();
});
