import { afterEach, describe, expect, it, vi } from 'vitest';
import { readEditedLinkPreview, sanitizeLinkPreview } from './linkPreview';
import { LinkPreviewService } from './linkPreviewService';

const url = 'https://example.org/a';

describe('a preview that somebody sent', () => {
  it.each([
    [
      { url, title: 'A', image: 'https://spy.org/pixel.png' },
      { url, title: 'A' },
    ],
    [
      { url, title: { html: 'A' }, thumbnail_file_id: 'f1' },
      { url, thumbnail_file_id: 'f1' },
    ],
    [
      { url, title: 'T'.repeat(20_000) },
      { url, title: 'T'.repeat(2000) },
    ],
    [
      { url, domain: 'example.org', image: 'https://spy.org/pixel.png' },
      { url, domain: 'example.org' },
    ],
    [{ url: 7, title: 'A' }, null],
    ['{"url":"https://example.org","title":"A"}', null],
    [null, null],
  ])(
    'shows texts only, and never makes the reader’s window ask a foreign host: %o',
    (value, shown) => {
      expect(sanitizeLinkPreview(value)).toEqual(shown);
    },
  );

  it.each([
    [
      { url, title: ['A'], domain: 'example.org' },
      { url, domain: 'example.org' },
    ],
    [JSON.stringify({ url, image: '/files/1', extra: 1 }), { url, image: '/files/1' }],
    ['{broken', null],
    [{ title: 'A' }, null],
    [null, null],
  ])('is kept with a correction as far as it can be drawn: %o', (value, kept) => {
    expect(JSON.parse(readEditedLinkPreview(value) ?? 'null')).toEqual(kept);
  });
});

it.each([
  ['Mira https://a.org/x.', 'https://a.org/x'],
  ['(https://a.org/x?y=1,2).', 'https://a.org/x?y=1,2'],
  ['En https://a.org/Mercurio_(planeta), ¿no?', 'https://a.org/Mercurio_(planeta)'],
  ['(véase https://a.org/Mercurio_(planeta)!)', 'https://a.org/Mercurio_(planeta)'],
  ['请看https://a.org/x。谢谢', 'https://a.org/x'],
  ['これhttps://a.org/x、それ', 'https://a.org/x'],
  ['« https://a.org/x»', 'https://a.org/x'],
  ['https://a.org/x/', 'https://a.org/x/'],
  ['http://a.org/[x]]]', 'http://a.org/[x]'],
])('finds in "%s" only the address', (text, address) => {
  expect(new LinkPreviewService().extractFirstUrl(text)).toBe(address);
});

describe('the previews of a window', () => {
  afterEach(() => vi.unstubAllGlobals());

  it('are asked for once, also when a page has none', async () => {
    const fetchLinkPreview = vi.fn(async () => ({ success: false, error: 'HTTP_404' }));
    vi.stubGlobal('desktopApi', { fetchLinkPreview });
    const previews = new LinkPreviewService();
    const address = { url: 'https://www.example.org/a', domain: 'example.org' };
    expect(await previews.fetchPreview(address.url)).toEqual(address);
    expect(await previews.fetchPreview(address.url)).toEqual(address);
    expect(fetchLinkPreview).toHaveBeenCalledOnce();

    previews.clearCache();
    fetchLinkPreview.mockRejectedValue(new Error('gone'));
    for (const _time of [1, 2]) await previews.fetchPreview(address.url);
    expect(fetchLinkPreview).toHaveBeenCalledTimes(3);
  });

  it('belong to the first address of a text', () => {
    const previews = new LinkPreviewService();
    expect(previews.extractFirstUrl('Mira https://a.org/x?y=1 y http://b.org')).toBe(
      'https://a.org/x?y=1',
    );
    expect(previews.extractFirstUrl('nada')).toBeNull();
    expect(previews.extractDomain('nada')).toBe('');
  });
});
