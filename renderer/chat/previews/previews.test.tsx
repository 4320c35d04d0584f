import { act } from 'react';
import { afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import type { LinkPreview, MessageRow } from '../../../bridge';
import { linkPreviewService } from '../../conversations';
import { API_HOST, API_HTTP } from '../../core/constants';
import { i18nReady } from '../../core/language';
import { markTokenRestored } from '../../core/session';
import { render, signInAs } from '../../core/testing';
import type { ChatItem, LinkPreviewCardProps } from '../types';
import {
  LinkPreviewCard,
  previewImageAddress,
  type QuoteSummary,
  quoteEssentials,
  ReplyQuote,
  toQuoteSummary,
  useLinkPreviewDraft,
} from '.';

const ORIGIN = API_HTTP + API_HOST;
const service = vi.fn(async (_address: string, _options: RequestInit) => new Response('bytes'));
const descargarImagenDeVistaPrevia = vi.fn();
let page: Awaited<ReturnType<typeof render>>;

beforeAll(async () => {
  markTokenRestored();
  await i18nReady;
});
beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue();
  signInAs('me');
  service.mockClear();
  descargarImagenDeVistaPrevia
    .mockReset()
    .mockResolvedValue({ success: true, base64: btoa('bytes'), mimeType: 'image/png' });
  vi.stubGlobal('fetch', service);
  vi.stubGlobal('desktopApi', { descargarImagenDeVistaPrevia });
});
afterEach(async () => {
  await page?.unmount();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

const picture = () => page.container.querySelector('img')?.getAttribute('src');
const showsPicture = () =>
  vi.waitFor(async () => {
    await act(async () => {});
    expect(picture()).toMatch(/^blob:/);
  });

describe('the card of a link', () => {
  const PREVIEW = { url: 'https://sala.example/', domain: 'sala.example', title: 'Sala Norte' };
  const IMAGE = 'https://sala.example/a.png';
  const open = vi.fn();

  async function show(props: Partial<LinkPreviewCardProps>) {
    open.mockReset();
    vi.stubGlobal('open', open);
    page = await render(<LinkPreviewCard preview={PREVIEW} {...props} />);
  }

  it('has the picture of one’s own link fetched apart from the page', async () => {
    const onRemove = vi.fn();
    await show({ preview: { ...PREVIEW, image: IMAGE }, isLocal: true, onRemove });
    await showsPicture();
    expect(descargarImagenDeVistaPrevia).toHaveBeenCalledExactlyOnceWith(IMAGE);
    expect(service).not.toHaveBeenCalled();

    await act(async () =>
      page.container.querySelector<HTMLElement>('[aria-label="Quitar"]')?.click(),
    );
    expect([onRemove.mock.calls.length, open.mock.calls.length]).toEqual([1, 0]);
    await act(async () => page.container.querySelector('button')?.click());
    expect(open).toHaveBeenCalledExactlyOnceWith(PREVIEW.url, '_blank', 'noopener,noreferrer');
  });

  it('names the site that a press opens, whatever its sender calls it', async () => {
    await show({ preview: { ...PREVIEW, domain: 'mibanco.es' } });
    expect(page.container.textContent).toBe('sala.exampleSala Norte');
    expect(page.container.querySelector('button')?.title).toBe(PREVIEW.url);
  });

  it('breaks the endless words of a title and its text', async () => {
    const endless = 'T'.repeat(1200);
    await show({ preview: { ...PREVIEW, title: endless, description: endless } });
    expect(page.container.querySelectorAll('wbr')).toHaveLength(6);
  });

  it('takes the picture of somebody else’s link from the service', async () => {
    const preview = { ...PREVIEW, image: IMAGE, thumbnail_file_id: 'a/b' };
    await show({ preview, groupId: 'g1' });
    await showsPicture();
    expect(service.mock.calls.map(([address]) => address)).toEqual([
      `${ORIGIN}/api/files/download/a%2Fb?group_id=g1`,
    ]);
    expect(descargarImagenDeVistaPrevia).not.toHaveBeenCalled();
  });

  it.each([
    [IMAGE, true, IMAGE],
    [IMAGE, false, undefined],
    [`${ORIGIN}.evil.example/a.png`, false, undefined],
    [`${ORIGIN}/a.png`, false, `${ORIGIN}/a.png`],
    [undefined, true, undefined],
  ])('judges the picture %s (own: %s)', (image, isOwn, address) => {
    expect(previewImageAddress(image, isOwn)).toBe(address);
  });
});

let draft: ReturnType<typeof useLinkPreviewDraft>;
function Writer() {
  draft = useLinkPreviewDraft();
  return null;
}

describe('the link in what is being written', () => {
  const preview = (url: string): LinkPreview => ({ url, domain: 'x' });
  const look = (text: string) => act(async () => void draft.mira(text));

  it('is read once, and the last one counts', async () => {
    const answers = new Map<string, (preview: LinkPreview) => void>();
    const fetchPreview = vi
      .spyOn(linkPreviewService, 'fetchPreview')
      .mockImplementation((url) => new Promise((resolve) => answers.set(url, resolve)));
    const answer = (url: string) => act(async () => answers.get(url)?.(preview(url)));
    page = await render(<Writer />);

    await look('Mira https://a.example');
    await look('Mira https://a.example qué bien');
    expect(fetchPreview).toHaveBeenCalledOnce();
    await look('Mira https://b.example');
    await answer('https://a.example');
    expect(draft).toMatchObject({ preview: null, cargando: true });
    await answer('https://b.example');
    expect(draft).toMatchObject({ preview: preview('https://b.example'), cargando: false });

    await look('Mira https://c.example');
    await look('Mira');
    expect(draft).toMatchObject({ preview: null, cargando: false });
    await answer('https://c.example');
    expect(draft.preview).toBeNull();
  });
});

describe('a quote', () => {
  const row = (message: Partial<MessageRow>) => ({ text: '', ...message }) as MessageRow;

  it.each([
    [{ message_type: 'audio', metadata: '{"duration":65.4}' }, '🎤 Audio 1:05'],
    [{ message_type: 'audio', metadata: '{"duration":"65"}' }, '🎤 Audio'],
    [{ message_type: 'image' }, '📷 Imagen'],
    [{ message_type: 'image', text: ' Los vasos ' }, 'Los vasos'],
    [{ message_type: 'document' }, '📄 Documento'],
    [{ message_type: 'location' }, '📍 Ubicación'],
    [{ text: ' ' }, 'Archivo'],
  ] satisfies [Partial<MessageRow>, string][])('says of %j "%s"', async (message, line) => {
    const cita = { hay: true as const, autor: 'Ana', ...quoteEssentials(row(message)) };
    page = await render(<ReplyQuote cita={cita} />);
    expect(page.container.textContent).toBe(line);
  });

  it('shows the small picture of a video', async () => {
    const attachment = { thumbnailUrl: '/files/download/small', url: '/files/download/video' };
    const video = { kind: 'video', text: '', author: { name: 'Ana' }, attachment };
    const cita = toQuoteSummary(video as ChatItem) as QuoteSummary & { hay: true };
    expect(cita).toMatchObject({ hay: true, autor: 'Ana', kind: 'video' });
    page = await render(<ReplyQuote cita={cita} />);
    await showsPicture();
    expect(service.mock.lastCall?.[0]).toBe(`${ORIGIN}/api/files/download/small`);
    expect(toQuoteSummary(undefined)).toEqual({ hay: false });
  });
});
