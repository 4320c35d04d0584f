import { act } from 'react';
import { afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import type { FileStatus, MessageRow } from '../../../bridge';
import { fileService, useMessagesStore } from '../../conversations';
import { API_HOST, API_HTTP } from '../../core/constants';
import { i18nReady } from '../../core/language';
import { noticeStore } from '../../core/notices';
import { markTokenRestored } from '../../core/session';
import { render, signInAs } from '../../core/testing';
import { toChatItem } from '../items';
import { ConversationItemBody } from '.';

const ORIGIN = API_HTTP + API_HOST;
const FILE_URL = '/files/download/f1';
const FILE_ADDRESS = `${ORIGIN}/api${FILE_URL}`;
const PATH = '/data/media_files/f1.pdf';

const service = vi.fn<(address: string, options: RequestInit) => Promise<Response>>();
const desktop = {
  readMediaFile: vi.fn(),
  mediaFileExists: vi.fn(),
  openFileWithSystem: vi.fn(),
  saveFileDialog: vi.fn(),
  descargarImagenDeVistaPrevia: vi.fn(),
};
const downloadFile = vi.spyOn(fileService, 'downloadFile');
const updateMessage = vi.fn();
let page: Awaited<ReturnType<typeof render>>;

beforeAll(async () => {
  markTokenRestored();
  await i18nReady;
});
beforeEach(() => {
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue();
  signInAs('me');
  for (const member of Object.values(desktop)) member.mockReset();
  desktop.readMediaFile.mockResolvedValue({ success: false, notFound: true });
  desktop.mediaFileExists.mockResolvedValue({ exists: true });
  service.mockReset().mockImplementation(async () => new Response('bytes'));
  downloadFile.mockReset().mockResolvedValue({ success: true, localPath: PATH });
  updateMessage.mockReset();
  useMessagesStore.setState({ updateMessage });
  vi.stubGlobal('fetch', service);
  vi.stubGlobal('desktopApi', desktop);
});
afterEach(async () => {
  await page.unmount();
  noticeStore.getState().ocultar();
  vi.unstubAllGlobals();
});

interface Given extends Omit<Partial<MessageRow>, 'metadata' | 'link_preview'> {
  metadata?: unknown;
  link_preview?: unknown;
}

async function show({ metadata, link_preview, ...given }: Given) {
  const row = {
    id: 'm1',
    sender_id: 'ana',
    text: '',
    sent_at: 1,
    ...given,
    metadata: JSON.stringify(metadata),
    link_preview: JSON.stringify(link_preview),
  } as MessageRow;
  const item = toChatItem(row, () => undefined);
  page = await render(<ConversationItemBody item={item} onUpdateMessage={vi.fn()} />);
}

const eventually = (check: () => void) =>
  vi.waitFor(async () => {
    await act(async () => {});
    check();
  });
const text = () => page.container.textContent;
const find = <Kind extends HTMLElement>(selector: string) =>
  page.container.querySelector<Kind>(selector);
const shows = (expected: string) => eventually(() => expect(text()).toBe(expected));
const asked = () => service.mock.calls.map(([address]) => address);
const press = async (selector: string) => {
  await eventually(() => expect(find(selector)).not.toBeNull());
  await act(async () => find(selector)?.click());
};

it('names what it does not know as the list of chats does', async () => {
  await show({ message_type: 'poll' as never });
  expect(text()).toBe('Archivo');
});

it('breaks the endless word of a text, which would stop the window', async () => {
  await show({ text: 'T'.repeat(1200) });
  expect(page.container.querySelectorAll('wbr')).toHaveLength(3);
});

describe('a document', () => {
  const pdf = (file_status: FileStatus, file_local_path: string | null = null): Given => ({
    message_type: 'document',
    file_id: 'f1',
    file_status,
    file_local_path,
    metadata: { filename: 'plan.pdf', file_size: 1536, mime_type: 'application/pdf' },
  });
  const TO_DOWNLOAD = 'plan.pdf1.5 KB • Toca para descargar';
  const TO_OPEN = 'plan.pdf1.5 KB • Toca para abrir';

  it('is fetched by one press and opened by the next', async () => {
    await show(pdf('pending'));
    await shows(TO_DOWNLOAD);
    await press('button');
    await shows(TO_OPEN);
    const news = { file_status: 'downloaded', file_local_path: PATH };
    expect(updateMessage).toHaveBeenCalledExactlyOnceWith('m1', news);

    desktop.openFileWithSystem.mockResolvedValue({ success: true });
    await press('button');
    expect(desktop.openFileWithSystem).toHaveBeenCalledExactlyOnceWith(PATH);
  });

  it('offers another try when it could not be fetched', async () => {
    downloadFile.mockRejectedValueOnce(new Error('The database is closed'));
    await show(pdf('pending'));
    await press('button');
    await shows('plan.pdfError - Toca para reintentar');
    // For who has left the conversation meanwhile, and comes back.
    expect(updateMessage).toHaveBeenCalledExactlyOnceWith('m1', { file_status: 'failed' });

    let arrive = (_file: { success: true; localPath: string }) => {};
    downloadFile.mockReturnValueOnce(
      new Promise((resolve) => {
        arrive = resolve;
      }),
    );
    await press('button');
    await shows('plan.pdfDescargando 0%');
    arrive({ success: true, localPath: PATH });
    await shows(TO_OPEN);
  });

  it('goes by the name that it has, whatever direction its letters take', async () => {
    await show({ ...pdf('pending'), metadata: { filename: 'foto\u202efdp.exe\u202c' } });
    await shows('fotofdp.exeToca para descargar');
  });

  it('is offered for download again when it went missing here', async () => {
    await show(pdf('downloaded', PATH));
    desktop.openFileWithSystem.mockResolvedValue({ success: false, notFound: true });
    await press('button');
    await shows(TO_DOWNLOAD);

    await press('button');
    await shows(TO_OPEN);
    desktop.saveFileDialog.mockResolvedValue({ success: false, notFound: true });
    await press('[aria-label="Guardar"]');
    await shows(TO_DOWNLOAD);
  });

  it('is given up only when the service has none either', async () => {
    desktop.mediaFileExists.mockResolvedValue({ exists: false });
    await show(pdf('downloaded', PATH));
    await eventually(() => expect(service).toHaveBeenCalled());
    await shows(TO_OPEN);
    await page.unmount();

    service.mockImplementation(async () => new Response(null, { status: 404 }));
    await show(pdf('downloaded', PATH));
    await shows('plan.pdfDocumento no disponible');
    expect(service.mock.lastCall).toMatchObject([FILE_ADDRESS, { method: 'HEAD' }]);
  });

  it.each([
    ['EXTENSION_NO_PERMITIDA', /Por seguridad, este tipo de archivo no se abre desde aquí/],
    ['No program', /No se pudo abrir el archivo/],
  ])('can still be saved after "%s"', async (error, told) => {
    desktop.openFileWithSystem.mockResolvedValue({ success: false, error });
    desktop.saveFileDialog.mockResolvedValue({ success: true, savedPath: '/home/plan.pdf' });
    await show(pdf('downloaded', PATH));
    await press('button');
    await eventually(() => expect(text()).toMatch(told));
    await press('[aria-label="Guardar"]');
    await eventually(() =>
      expect(desktop.saveFileDialog.mock.lastCall).toMatchObject([{ sourcePath: PATH }]),
    );
  });
});

describe('a picture', () => {
  const picture = { message_type: 'image', file_id: 'f1', file_url: FILE_URL } as const;

  it('comes from the service once its address in this page has ended', async () => {
    const address = 'blob:http://tavio.localhost/1';
    service.mockRejectedValueOnce(new TypeError('Failed to fetch'));
    await show({ ...picture, file_local_path: address, group_id: 'g 1' });
    await eventually(() => expect(find('img')?.getAttribute('src')).toMatch(/^blob:/));
    expect(asked()).toEqual([address, `${FILE_ADDRESS}?group_id=g+1`]);
    const { headers } = service.mock.lastCall?.[1] ?? {};
    expect(headers).toEqual({ Authorization: 'Bearer token-of-me' });
  });

  it('lets go of bytes that are no picture, and tells when there are none', async () => {
    await show(picture);
    await eventually(() => expect(find('img')).not.toBeNull());
    await act(async () => find('img')?.dispatchEvent(new Event('error')));
    expect(find('img')).toBeNull();
    await page.unmount();

    service.mockImplementation(async () => new Response(null, { status: 404 }));
    await show(picture);
    await shows('Imagen no disponible');
  });

  it('opens whole in the window, and is saved from there after a download', async () => {
    downloadFile.mockResolvedValueOnce({ success: false, error: 'HTTP 500' });
    desktop.saveFileDialog.mockResolvedValue({ success: false, canceled: true });
    await show({ ...picture, thumbnail_url: '/files/download/small' });
    await eventually(() => expect(find('img')).not.toBeNull());
    await press('button');
    const small = `${ORIGIN}/api/files/download/small`;
    await eventually(() => expect(asked()).toEqual([small, FILE_ADDRESS]));

    await press('dialog [aria-label="Guardar"]');
    const notice = () => noticeStore.getState().aviso?.mensaje;
    await eventually(() => expect(notice()).toBe('No se pudo descargar el archivo'));
    await press('dialog [aria-label="Guardar"]:not([aria-busy])');
    await eventually(() =>
      expect(desktop.saveFileDialog.mock.lastCall).toMatchObject([{ sourcePath: PATH }]),
    );
    await press('dialog');
    expect(find('dialog')).toBeNull();
  });
});

it('plays a video from this computer, and offers it again when it is not there', async () => {
  const video = {
    message_type: 'video',
    file_id: 'f1',
    file_status: 'downloaded',
    file_local_path: PATH,
    metadata: { duration: 65.9 },
  } as const;
  const bytes = { success: true, buffer: new Uint8Array(3), mimeType: 'video/mp4' };
  desktop.readMediaFile.mockResolvedValue(bytes);
  await show(video);
  expect(text()).toBe('1:05video.mp4');
  // Only who wants to see it needs it in memory.
  expect(desktop.readMediaFile).not.toHaveBeenCalled();
  await press('[aria-label="Reproducir el vídeo"]');
  await eventually(() => expect(find('dialog video')?.getAttribute('src')).toMatch(/^blob:/));

  // Of a phone's video the engine may know the sound at most.
  desktop.openFileWithSystem.mockResolvedValueOnce({ success: false, error: 'none' });
  await act(async () => find('dialog video')?.dispatchEvent(new Event('error')));
  expect(find('dialog')).toBeNull();
  expect(desktop.openFileWithSystem).toHaveBeenCalledExactlyOnceWith(PATH);
  await shows('1:05video.mp4No se pudo abrir el archivo');
  await page.unmount();

  desktop.mediaFileExists.mockResolvedValue({ exists: false });
  await show(video);
  await shows('1:05video.mp4Toca para descargar');
});

it('shows a place, also one that is on no map', async () => {
  const open = vi.fn();
  vi.stubGlobal('open', open);
  await show({ message_type: 'location', metadata: { latitude: 40.4168, longitude: -3.7 } });
  await eventually(() => expect(find('img')).not.toBeNull());
  expect(text()).toBe('40.416800, -3.700000Ver en mapas');
  const map = `${ORIGIN}/api/maps/static?lat=40.4168&lng=-3.7&zoom=15&width=600&height=300`;
  expect(asked()).toEqual([map]);
  await page.unmount();

  await show({ message_type: 'location', metadata: { latitude: 91, longitude: 1 } });
  await shows('Ver en mapas');
  await press('button');
  expect(open.mock.lastCall?.[0]).toMatch(/\/maps\?q=91,1$/);
  expect(asked()).toEqual([map]);
});

const FOREIGN = 'https://evil.example/x';
const NONSENSE = { a: [1] };
it.each<[string, Given, string]>([
  [
    'a link',
    { link_preview: { url: 'javascript:alert(1)', title: 'Premio', image: FOREIGN } },
    'MiraPremio',
  ],
  [
    'a link of nonsense',
    { link_preview: { url: FOREIGN, title: NONSENSE, domain: 5, thumbnail_file_id: NONSENSE } },
    'Mira',
  ],
  [
    'a picture',
    {
      message_type: 'image',
      file_url: FOREIGN,
      thumbnail_url: FOREIGN,
      metadata: { filename: NONSENSE, dimensions: { width: -1, height: 'x' }, file_size: '9' },
    },
    'Mira',
  ],
  [
    'a video',
    { message_type: 'video', file_url: FOREIGN, thumbnail_url: FOREIGN, metadata: [NONSENSE] },
    'video.mp4Toca para descargarMira',
  ],
  [
    'a document',
    { message_type: 'document', file_url: 'file:///etc/passwd', metadata: { filename: NONSENSE } },
    'DocumentoToca para descargarMira',
  ],
  ['a place', { message_type: 'location', metadata: { latitude: '1', longitude: 2 } }, 'Mira'],
])('reaches no other host through %s that somebody made up', async (_what, row, shown) => {
  const open = vi.fn();
  vi.stubGlobal('open', open);
  await show({ text: 'Mira', ...row });
  await shows(shown);
  await act(async () => find('button')?.click());
  // What went out by mistake would have gone by now.
  await act(() => new Promise((resolve) => setTimeout(resolve)));
  expect(service).not.toHaveBeenCalled();
  expect(desktop.descargarImagenDeVistaPrevia).not.toHaveBeenCalled();
  expect(open).not.toHaveBeenCalled();
});
