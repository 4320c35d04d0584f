import { afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import texts from '../../../locales/es.json';
import { i18nReady } from '../../core/language';
import { noticeStore } from '../../core/notices';
import { markTokenRestored } from '../../core/session';
import { openScreen } from '../../core/testing';
import type { HistoryPage, HistoryResult, MeetingChatMessage } from '../../rooms';
import { fetchAllPages } from './fetchAllPages';
import { MeetingTranscriptDownloads } from './MeetingTranscriptDownloads';
import { sharedFilesOf } from './sharedFilesOf';
import { readTranscriptStatus, transcriptFileNameFromHeader } from './transcript';

const { transcript: words } = texts.meetings;

function write(sentAt: number, fields: Partial<MeetingChatMessage> = {}): MeetingChatMessage {
  const id = `m${String(sentAt).padStart(4, '0')}`;
  return { id, sentAt, author: { name: 'Ana' }, ...fields } as MeetingChatMessage;
}

describe('the whole chat of a meeting', () => {
  /** As the service does: a page counts from the newest message, and is told oldest first. */
  function chatOf(count: number, failsAt = Number.POSITIVE_INFINITY) {
    const messages = Array.from({ length: count }, (_, index) => write(index));
    return vi.fn(async (_id: string, page: HistoryPage): Promise<HistoryResult> => {
      const { limit, offset } = page;
      if (offset >= failsAt) return { ok: false, reason: 'rejected' };
      const value = messages
        .toReversed()
        .slice(offset, offset + limit)
        .reverse();
      return { ok: true, value, rows: value.length };
    });
  }

  it.each([
    { count: 100, pages: 2, found: 100, truncated: false },
    { count: 1000, pages: 10, found: 1000, truncated: true },
    { count: 1200, pages: 10, found: 1000, truncated: true },
    { count: 500, failsAt: 200, pages: 3, found: 200, truncated: false, error: 'rejected' },
  ])('$count messages take $pages pages', async ({ count, failsAt, pages, found, ...rest }) => {
    const readPage = chatOf(count, failsAt);
    const { messages, ...answer } = await fetchAllPages(readPage, 'm1');
    expect(readPage).toHaveBeenCalledTimes(pages);
    expect(answer).toEqual(rest);
    expect(messages).toHaveLength(found);
    expect(messages[0]?.sentAt).toBe(count - found);
  });

  it('lists one that moves to the next page once, and reads on behind one it cannot read', async () => {
    const page = chatOf(150);
    let moved = 0;
    const { messages } = await fetchAllPages(async (id, { limit, offset }) => {
      const answer = await page(id, { limit, offset: offset - moved });
      moved = 1;
      if (!answer.ok) return answer;
      return { ...answer, value: answer.value.filter(({ sentAt }) => sentAt !== 120) };
    }, 'm1');
    expect(messages).toHaveLength(149);
  });

  it('has each file once, by whoever shared it first', () => {
    const share = (fileId: string, sentAt: number, name: string) =>
      write(sentAt, { author: { id: '', name, kind: 'user' }, attachment: { fileId } as never });
    const files = sharedFilesOf([share('a', 1, 'Ana'), share('b', 2, 'Ben'), share('a', 3, 'Eva')]);
    expect(files.map(({ fileId, sharedBy }) => [fileId, sharedBy])).toEqual([
      ['b', 'Ben'],
      ['a', 'Ana'],
    ]);
  });
});

describe('what was said in a meeting', () => {
  const service = vi.fn<typeof fetch>();

  beforeAll(async () => {
    markTokenRestored();
    await i18nReady;
  });

  beforeEach(() => {
    vi.stubGlobal('fetch', service);
    vi.spyOn(console, 'warn').mockReturnValue();
  });

  afterEach(() => {
    vi.unstubAllGlobals();
    vi.restoreAllMocks();
    service.mockReset();
  });

  it.each([
    [null, undefined],
    ['attachment; filename="acta.txt"', 'acta.txt'],
    ["attachment; filename*=UTF-8''acta%20de%20hoy.txt", 'acta de hoy.txt'],
    ['attachment; filename="../../.config/acta.txt"', 'acta.txt'],
    ['attachment; filename="..%2F..%5Cacta.txt"', 'acta.txt'],
    ['attachment; filename=".."', undefined],
    ['attachment; filename="100%.txt"', '100%.txt'],
  ])('of the header %s takes the name %s', (header, name) => {
    expect(transcriptFileNameFromHeader(header)).toBe(name);
  });

  it('is read over a failed request, and nothing where the service keeps none', async () => {
    const nothing = { actaEnabled: false, available: false, sentences: 0, formats: [] };
    service.mockResolvedValueOnce(new Response('', { status: 403 }));
    expect(await readTranscriptStatus('m1')).toMatchObject(nothing);
    service.mockResolvedValueOnce(new Response('', { status: 500 }));
    const data = { available: true, sentences: 3, formats: ['txt', 7] };
    service.mockResolvedValueOnce(Response.json({ data }));
    expect(await readTranscriptStatus('m1')).toMatchObject({ sentences: 3, formats: ['txt'] });
  });

  it('comes down in one format after the other', async () => {
    const saved: string[] = [];
    vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (
      this: HTMLAnchorElement,
    ) {
      saved.push(this.download);
    });
    const status = { actaEnabled: true, available: true, sentences: 3, languages: [] };
    const screen = await openScreen(
      <MeetingTranscriptDownloads
        meetingId="m1"
        status={{ ...status, formats: ['txt', 'srt'] }}
        title=""
        isOver
      />,
    );
    service.mockResolvedValueOnce(new Response('Hola'));
    await screen.press('TXT');
    await vi.waitFor(() => expect(saved).toEqual(['reunion.txt']));
    service.mockResolvedValueOnce(new Response('', { status: 404 }));
    await vi.waitFor(() => expect(screen.find('SRT').disabled).toBe(false));
    await screen.press('SRT');
    await vi.waitFor(() => expect(noticeStore.getState().aviso?.mensaje).toBe(words.nothingSaved));
    expect(saved).toHaveLength(1);
    await screen.unmount();
  });
});
