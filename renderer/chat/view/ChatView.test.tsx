/*
 * Exercises the chat view through the DOM, with `Host` in the place of a screen. A test opens the
 * page with some items, alters the props through `change`, and writes, presses keys or pastes in
 * the visible composer; the outcome is read from the mocks and from what is drawn. `page` and
 * `change` are shared and set by rendering, so a test has to render before it uses the other
 * helpers. What was begun in a composer is kept outside the component, which is why several tests
 * unmount the page and render it again.
 */
import { act, useState } from 'react';
import { afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { linkPreviewService } from '../../conversations';
import { i18nReady } from '../../core/language';
import { render } from '../../core/testing';
import { CHAT_CAPABILITIES } from '../items';
import type { ChatAdapter, ChatItem, ChatSelection, ChatViewProps } from '../types';
import { ChatView, forgetDrafts, handOverDrafts, takeOverDrafts } from './index';

const send = vi.fn<ChatAdapter['send']>();
const edit = vi.fn<ChatAdapter['edit']>();
/**
 * A mock, so that a test can tell from its calls which items were drawn. It is one function for
 * the whole file, since a new one at each drawing would be a changed prop.
 */
const renderBody = vi.fn((item: ChatItem) => <p>{item.text}</p>);
const renderReplyPreview = (_item: ChatItem, onJump?: () => void) => (
  <button type="button" className="quote" onClick={onJump} />
);
const onLoadMore = vi.fn();
const onDropFiles = vi.fn();
const onPickAttachment = vi.fn(async () => true);
/**
 * `Host` spreads this object at each drawing, so a test that spies on `canEdit` or `findStored`
 * here changes what the next drawing hands to the view.
 */
const ACTIONS = {
  capabilities: CHAT_CAPABILITIES,
  canEdit: () => true,
  canDelete: () => true,
  remove: async () => ({ ok: true }),
  findStored: async (_id: string): Promise<ChatItem | undefined> => undefined,
  send,
  edit,
};
const SELECTION: ChatSelection = {
  active: true,
  isSelected: () => false,
  isDisabled: () => false,
  onToggle() {},
  onEnter() {},
};

let page: Awaited<ReturnType<typeof render>>;
let change: (next: Partial<ChatViewProps> & { items?: ChatItem[] }) => Promise<void>;

const item = (id: string, fields: Partial<ChatItem> = {}): ChatItem => ({
  id,
  text: `texto ${id}`,
  isMine: false,
  author: { id: 'ana', name: 'Ana', isGuest: false },
  sentAt: 1,
  edited: false,
  kind: 'text',
  repliedToId: null,
  translation: null,
  raw: {},
  ...fields,
});
/**
 * The end is left out: run(5, 7) gives m5 and m6.
 */
const run = (from: number, to: number) =>
  Array.from({ length: to - from }, (_, at) => item(`m${from + at}`));

function Host({ given, draftOf }: { given: ChatItem[]; draftOf?: string }) {
  const [{ items, ...props }, setState] = useState({ items: given } as Parameters<
    typeof change
  >[0]);
  // Merges into the earlier props, so a prop stays until it is overwritten, if need be with
  // undefined. It is assigned while drawing and thus belongs to the `Host` that was drawn last.
  change = (next) => act(async () => setState((now) => ({ ...now, ...next })));
  const shown = items ?? [];
  const adapter: ChatAdapter = {
    ...ACTIONS,
    myId: 'me',
    items: shown,
    typingNames: [],
    onTyping() {},
    canWrite: true,
    translate: async () => ({ ok: true }),
    getById: (id) => shown.find((one) => one.id === id),
  };
  return (
    <ChatView
      adapter={adapter}
      draftOf={draftOf}
      renderBody={renderBody}
      renderReplyPreview={renderReplyPreview}
      onLoadMore={onLoadMore}
      onDropFiles={onDropFiles}
      onPickAttachment={onPickAttachment}
      {...props}
    />
  );
}

// The tests find buttons and banners by their wording, so the language has to be loaded before the
// first of them.
beforeAll(() => i18nReady);
beforeEach(() => {
  for (const mock of [send, edit, renderBody, onLoadMore, onDropFiles]) mock.mockClear();
  send.mockResolvedValue({ ok: true });
  edit.mockResolvedValue({ ok: true });
  // Assigned instead of spied on, because a spy needs an existing method and a DOM such as jsdom
  // has none.
  Element.prototype.scrollIntoView = vi.fn();
});
afterEach(async () => {
  // The page goes while the fake timers of a test are still in place, so that what it clears on
  // leaving belongs to the same clock that set it.
  await page.unmount();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

async function open(items: ChatItem[] = run(0, 3)) {
  page = await render(<Host given={items} />);
}

const find = <Kind extends Element>(selector: string) =>
  page.container.querySelector<Kind & HTMLElement>(selector);
const list = () => find('.chat-view-messages') as HTMLElement;
/** The one that can be seen. */
const field = () =>
  find<HTMLTextAreaElement>('.composer:not([hidden]) textarea') as HTMLTextAreaElement;
const banner = () => find('.composer:not([hidden]) .composer-banner')?.textContent;

async function write(text: string) {
  // React remembers the value that was set through the element itself and ignores an input event
  // that seems to change nothing. The setter of the prototype goes past that memory, so the change
  // is noticed.
  const set = Object.getOwnPropertyDescriptor(HTMLTextAreaElement.prototype, 'value')?.set;
  await act(async () => {
    set?.call(field(), text);
    field().dispatchEvent(new Event('input', { bubbles: true }));
  });
}

function press(key: string, options: KeyboardEventInit = {}) {
  const event = { key, bubbles: true, cancelable: true, ...options };
  return act(async () => field().dispatchEvent(new KeyboardEvent('keydown', event)));
}
const enter = (options?: KeyboardEventInit) => press('Enter', options);

/**
 * Answers whether the view took the paste over, which shows in the default being prevented;
 * otherwise the browser would insert the text as usual.
 */
async function paste(files: File[], ...types: string[]): Promise<boolean> {
  const clipboardData = { items: [], files, types };
  const event = new Event('paste', { bubbles: true, cancelable: true });
  await act(async () => field().dispatchEvent(Object.assign(event, { clipboardData })));
  return event.defaultPrevented;
}

/**
 * Takes two steps, as the entries can only be looked up after the click on the options was drawn.
 * An entry that isn't found is passed over, so that only shows in what the test expects
 * afterwards.
 */
async function choose(messageId: string, name: string) {
  const row = `[data-message-ids=${messageId}]`;
  await act(async () => find(`${row} .message-options`)?.click());
  const entries = [...page.container.querySelectorAll<HTMLElement>('[role=menuitem]')];
  await act(async () => entries.find(({ textContent }) => textContent === name)?.click());
}

it('draws only the new one of a long list', async () => {
  // Each tenth message quotes m1, so that messages with a quote are also shown to stay as they
  // are.
  const items = run(0, 200).map((one, at) => (at % 10 ? one : { ...one, repliedToId: 'm1' }));
  await open(items);
  renderBody.mockClear();
  await change({ items: [...items, item('new')] });
  expect(renderBody.mock.calls.map(([{ id }]) => id)).toEqual(['new']);
});

it('is read out from the moment on in which what stood there before is drawn', async () => {
  vi.useFakeTimers();
  const isSilent = () => list().getAttribute('aria-live') === 'off';
  const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
  await open([]);
  await change({ isOpening: true });
  // The five seconds of opening must not use up the silence: it is counted from the drawing of the
  // items, still holds 500 ms later and is over after 1000.
  await pass(5000);
  await change({ isOpening: false, items: run(0, 3) });
  await pass(500);
  expect(isSilent()).toBe(true);
  await pass(500);
  expect(isSilent()).toBe(false);
});

it('is not read out where a synchronisation brings what was written before', async () => {
  vi.useFakeTimers();
  const shows = async (items: ChatItem[]) => {
    await change({ items });
    // Looked up before the clock moves on, so that the answer is about this very change and not
    // about the list once it has settled.
    const isRead = list().getAttribute('aria-live') !== 'off';
    await act(() => vi.advanceTimersByTimeAsync(1000));
    return isRead;
  };
  await open([]);
  await act(() => vi.advanceTimersByTimeAsync(1000));
  // A message that joins at the end is read out, here m5 and then m6. When m0 to m4 appear above
  // them the list keeps silent, and m7 at the end is read out again.
  expect(await shows(run(5, 6))).toBe(true);
  expect(await shows(run(5, 7))).toBe(true);
  expect(await shows(run(0, 7))).toBe(false);
  expect(await shows(run(0, 8))).toBe(true);
  // The oldest are let go again.
  expect(await shows(run(4, 9))).toBe(true);

  // Three messages that fill an emptied list at once are not read out, unlike the single one that
  // came into the empty list at the start.
  expect(await shows([])).toBe(true);
  expect(await shows(run(0, 3))).toBe(false);
});

describe('writing', () => {
  it('sends with Enter, but neither half a word of an input method nor blanks', async () => {
    await open();
    await write('  ');
    await enter();
    await write('に');
    // An input method confirms a word with Enter, which comes with `isComposing` set, and
    // Shift+Enter is left for a line break. Neither may send the text.
    await enter({ isComposing: true });
    await enter({ shiftKey: true });
    expect(send).not.toHaveBeenCalled();
    await write(' 日本 ');
    await enter();
    expect(send.mock.calls).toEqual([['日本', { replyToId: null, linkPreview: null }]]);
    expect(field().value).toBe('');
  });

  it('gives back what could not be sent, and keeps what was written since', async () => {
    // Keeps the first sending undecided, so that "dos" can be written while "uno" is still under
    // way.
    let answer = (_: { ok: boolean }) => {};
    send.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
    await open();
    await choose('m1', 'Responder');
    expect(banner()).toBe('Respondiendo a Anatexto m1');
    await press('Escape');
    expect(banner()).toBeUndefined();
    await choose('m1', 'Responder');
    await write('uno');
    await enter();
    await write('dos');
    await act(async () => answer({ ok: false }));
    // The text that failed goes before the newer one, on a line of its own, and the answer to m1
    // comes back with it.
    expect(field().value).toBe('uno\ndos');
    expect(banner()).toContain('Ana');

    // A promise that is rejected counts like an answer that isn't ok: the text stays in the field
    // for another try.
    send.mockRejectedValueOnce(new Error('Offline'));
    await enter();
    expect(field().value).toBe('uno\ndos');
    await enter();
    expect(send.mock.calls.map(([, { replyToId }]) => replyToId)).toEqual(['m1', 'm1', 'm1']);
    expect([field().value, banner()]).toEqual(['', undefined]);
  });

  it('names also who answers themself', async () => {
    await open([item('mine', { isMine: true, author: { id: 'me', name: '', isGuest: false } })]);
    await choose('mine', 'Responder');
    expect(banner()).toBe('Respondiendo a Tútexto mine');
  });

  it('corrects a message without losing what was begun', async () => {
    await open([item('m1', { isMine: true }), item('m2')]);
    await write('a medias');
    // The correction takes the place of this reply, which is gone afterwards; only the begun text
    // returns.
    await choose('m2', 'Responder');
    await choose('m1', 'Corregir');
    expect(field().value).toBe('texto m1');
    expect(field().placeholder).toBe('Editando mensaje');
    expect(document.activeElement).toBe(field());
    expect(find('.composer:not([hidden]) [aria-label=Adjuntar]')).toBeNull();

    // After a failed correction the composer stays in that mode with the new text, so a second
    // Enter asks for the same change again.
    edit.mockResolvedValueOnce({ ok: false });
    await write('mejor');
    await enter();
    expect([field().value, banner()]).toEqual(['mejor', 'Editando mensajetexto m1']);
    await enter();
    expect(edit.mock.calls).toEqual(Array(2).fill(['m1', 'mejor']));
    expect([field().value, banner()]).toEqual(['a medias', undefined]);

    // The bar stands in for the composer, so no field can be found meanwhile, yet the begun text
    // has to be there when the selection ends.
    await change({ selection: SELECTION, selectionBar: <b>2</b> });
    expect([field(), find('b')?.textContent]).toEqual([null, '2']);
    await change({ selection: undefined, selectionBar: undefined });
    expect(field().value).toBe('a medias');
  });

  it('ends the correction of a message that is deleted meanwhile', async () => {
    await open(run(1, 3));
    await choose('m1', 'Corregir');
    // Only m2 is left. With nothing to correct, the composer goes back to writing a new message.
    await change({ items: run(2, 3) });
    expect([field().placeholder, banner()]).toEqual(['Escribe un mensaje', undefined]);
  });

  it('asks for no correction that changes nothing', async () => {
    await open([item('m1', { isMine: true })]);
    await choose('m1', 'Corregir');
    // Without its blanks this is the old text, so the correction ends and `edit` isn't called.
    await write(' texto m1 ');
    await enter();
    expect([edit.mock.calls.length, banner()]).toEqual([0, undefined]);
  });

  it('finds what was begun in a conversation, until the person leaves Tavio', async () => {
    const openChat = async (draftOf: string) => {
      // A view without `draftOf` comes and goes in between, which must leave the texts kept for
      // other conversations untouched.
      await open();
      await page.unmount();
      page = await render(<Host given={run(0, 1)} draftOf={draftOf} />);
    };
    await openChat('ana_bea');
    await write('a medias');
    await page.unmount();
    await openChat('ana_leo');
    expect(field().value).toBe('');
    let answer = (_: { ok: boolean }) => {};
    send.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
    await write('sin red');
    await enter();
    await page.unmount();
    // The failure arrives when the composer is already gone. The text can't return to a field, so
    // it has to be found the next time ana_leo is opened.
    await act(async () => answer({ ok: false }));
    await openChat('ana_leo');
    expect(field().value).toBe('sin red');
    await page.unmount();
    await openChat('ana_bea');
    expect(field().value).toBe('a medias');
    await page.unmount();
    forgetDrafts();
    await openChat('ana_bea');
    expect(field().value).toBe('');
  });

  it('goes on in the main window with what was begun in one that closes', async () => {
    // One window plays both parts here, handing over on `pagehide` and taking over what arrives.
    // Each call returns a function that ends it, and both are called at the end so that later
    // tests aren't listened to.
    const stops = [handOverDrafts(), takeOverDrafts()];
    const openChat = async () => {
      await page.unmount();
      page = await render(<Host given={run(0, 1)} draftOf="meeting_m1" />);
    };
    await open();
    await openChat();
    await write('a medias');
    window.dispatchEvent(new Event('pagehide'));
    // As in the other window, which had nothing.
    forgetDrafts();
    await vi.waitFor(() => expect(field().value).toBe('a medias'));
    for (const stop of stops) stop();
  });

  it('finds a correction that was begun, as long as the message can be corrected', async () => {
    const own = [item('m1', { isMine: true }), item('m2', { isMine: true })];
    const openChat = async (given = own, draftOf = 'ana_bea') => {
      await page.unmount();
      page = await render(<Host given={given} draftOf={draftOf} />);
    };
    await open();
    await openChat();
    await choose('m1', 'Corregir');
    // An emptied correction is also something begun: it has to come back as an empty field and not
    // as the old text of m1.
    await write('');
    await openChat(run(0, 1), 'ana_leo');
    expect(banner()).toBeUndefined();
    await openChat();
    expect([field().value, banner()]).toEqual(['', 'Editando mensajetexto m1']);
    await write('mejor');
    await openChat();
    await enter();
    expect(edit.mock.calls).toEqual([['m1', 'mejor']]);
    // Once the correction went through, nothing of it may be left to find.
    await openChat();
    expect(banner()).toBeUndefined();

    await choose('m2', 'Corregir');
    // The right to correct is asked again on return. Without it the correction begun for m2 isn't
    // resumed.
    vi.spyOn(ACTIONS, 'canEdit').mockReturnValue(false);
    await openChat();
    expect(banner()).toBeUndefined();
  });

  it('finds what a begun text answers, as long as that is there', async () => {
    const openChat = async (given = run(0, 3)) => {
      await page.unmount();
      page = await render(<Host given={given} draftOf="ana_bea" />);
    };
    await open();
    await openChat();
    await choose('m1', 'Responder');
    await write('claro');
    await openChat();
    expect([field().value, banner()]).toEqual(['claro', 'Respondiendo a Anatexto m1']);
    // Without m1 in the list the banner goes, but the draft still knows the id: the reply returns
    // below, once `findStored` can supply the message.
    await change({ items: run(2, 3) });
    expect(banner()).toBeUndefined();
    // Older than all that is loaded.
    const stored = vi.spyOn(ACTIONS, 'findStored').mockImplementation(async (id) => item(id));
    await openChat(run(2, 3));
    expect(banner()).toBe('Respondiendo a Anatexto m1');
    // Back to the version that finds nothing. The text is then sent as an ordinary message, with
    // null in place of the id of m1.
    stored.mockRestore();
    await openChat(run(2, 3));
    expect(banner()).toBeUndefined();
    await enter();
    expect(send.mock.calls).toEqual([['claro', { replyToId: null, linkPreview: null }]]);
  });

  it('keeps the answered message when no file is chosen', async () => {
    await open();
    await choose('m1', 'Responder');
    const pick = async () => {
      await act(async () => find('[aria-label=Adjuntar]')?.click());
      await act(async () => find('[role=menuitem]')?.click());
    };
    // Only the first attempt is answered with false; the mock then falls back to true. So the
    // reply has to outlast the first and end with the second.
    onPickAttachment.mockResolvedValueOnce(false);
    await pick();
    expect(banner()).toContain('Ana');
    await pick();
    expect(onPickAttachment.mock.calls).toEqual(Array(2).fill(['gallery', 'm1']));
    expect(banner()).toBeUndefined();
    // The next key is one of a text, and Enter opens nothing.
    expect(document.activeElement).toBe(field());
  });

  it('hands over pasted files with the answered message, and leaves texts alone', async () => {
    await open();
    await choose('m1', 'Responder');
    const picture = new File(['x'], 'a.png', { type: 'image/png' });
    expect(await paste([], 'text/plain')).toBe(false);
    // Of table cells.
    expect(await paste([picture], 'text/plain', 'text/html', 'Files')).toBe(false);
    // A picture copied from a web page brings HTML but no plain text, and counts as a file.
    expect(await paste([picture], 'text/html', 'Files')).toBe(true);
    // Of a file, with its path.
    expect(await paste([picture], 'text/plain', 'Files')).toBe(true);
    // The first files take the reply to m1 along, so the second paste has none. The two pastes
    // that were left alone don't appear.
    expect(onDropFiles.mock.calls).toEqual([
      [[picture], 'm1'],
      [[picture], null],
    ]);
  });

  it('shows the page behind a link once the writer pauses, and not after sending', async () => {
    vi.useFakeTimers();
    const preview = { url: 'https://a.example', domain: 'a.example', title: 'Sala Norte' };
    const fetched = vi.spyOn(linkPreviewService, 'fetchPreview').mockResolvedValue(preview);
    const pause = () => act(() => vi.advanceTimersByTimeAsync(500));
    await open();
    await write('Mira https://a.example');
    // Written before the pause was over, so the waiting starts anew and the page is fetched once,
    // not once for each text.
    await write('Mira https://a.example ya');
    expect(fetched).not.toHaveBeenCalled();
    await pause();
    expect(fetched).toHaveBeenCalledTimes(1);
    expect(find('.composer')?.textContent).toContain('Sala Norte');
    await act(async () => find('[aria-label=Quitar]')?.click());
    expect(find('.composer')?.textContent).not.toContain('Sala Norte');
    // Writing on brings back the card that was removed, though the link is the same, and it goes
    // out with the message.
    await write('Mira https://a.example ya.');
    await pause();
    await write('Mira https://a.example ya…');
    // Enter comes while the waiting for the last change still runs. The pause after it shows that
    // this can't put a card under the emptied field.
    await enter();
    await pause();
    expect(send.mock.calls[0]?.[1]).toEqual({ replyToId: null, linkPreview: preview });
    expect(find('.composer')?.textContent).not.toContain('Sala Norte');

    // Nobody has looked at the other link yet.
    const addressAlone = { url: 'https://b.example', domain: 'b.example' };
    // Before each of these the preview of a.example is already there, and it must not go out with
    // a text that no longer holds that link. Without a link nothing is sent along; with another
    // one, just its address and domain, as there was no pause to fetch more.
    const changes: [string, object | null][] = [
      ['Mejor no', null],
      ['Mira https://b.example', addressAlone],
    ];
    for (const [changed, linkPreview] of changes) {
      await write('Mira https://a.example');
      await pause();
      await write(changed);
      await enter();
      expect(send.mock.lastCall).toEqual([changed, { replyToId: null, linkPreview }]);
    }

    await write('Mira https://a.example');
    await pause();
    // Here nothing is written after the removal, so it holds and the message goes without a
    // preview.
    await act(async () => find('[aria-label=Quitar]')?.click());
    await enter();
    expect(send.mock.lastCall?.[1]).toEqual({ replyToId: null, linkPreview: null });
  });

  it('counts long texts', async () => {
    await open();
    const counter = () => find('.composer-length');
    // 5000 characters show no counter, 60000 show a plain one and 60001 a red one. The red is only
    // a warning, as the field takes up to 65536.
    await write('x'.repeat(5000));
    expect(counter()).toBeNull();
    await write('x'.repeat(60_000));
    expect(counter()?.textContent).toBe('60000 / 65536');
    expect(counter()?.classList).not.toContain('composer-length-red');
    await write('x'.repeat(60_001));
    expect(counter()?.classList).toContain('composer-length-red');
    expect(field().maxLength).toBe(65_536);
  });
});

describe('reading', () => {
  /** Every message is 50 pixels high in a window of 500; pictures may add to it. */
  function layOut(pictures = { height: 0 }) {
    const rows = () => document.querySelectorAll('.chat-row').length;
    vi.spyOn(Element.prototype, 'scrollHeight', 'get').mockImplementation(
      () => rows() * 50 + pictures.height,
    );
    vi.spyOn(HTMLElement.prototype, 'clientHeight', 'get').mockReturnValue(500);
    // The getter above reads this object each time, so a test can raise `height` later, as if
    // pictures had finished loading.
    return pictures;
  }
  // The event is dispatched by hand, since a DOM without layout can't be relied on to send one
  // when the offset is set.
  const scrollTo = (offset: number) =>
    act(async () => {
      list().scrollTop = offset;
      list().dispatchEvent(new Event('scroll'));
    });

  it('keeps the place when older messages come, and shows the end when new ones do', async () => {
    const pictures = layOut();
    await open(run(100, 150));
    await change({ items: run(100, 151) });
    // 51 rows of 50 pixels make 2550, the full height of the content. A browser would stop at
    // 2050, a window's height less, but nothing limits the offset here.
    expect(list().scrollTop).toBe(51 * 50);
    await scrollTo(30);
    // The content grows before the older messages come, so that the two kinds of growth can be
    // told apart. Fifty older rows move the place from 30 to 2530; the 400 pixels of the pictures
    // must not be added.
    pictures.height = 400;
    await change({ items: run(50, 151) });
    expect(list().scrollTop).toBe(30 + 50 * 50);
    await change({ items: run(50, 151).map((one) => ({ ...one, edited: true })) });
    expect(list().scrollTop).toBe(30 + 50 * 50);
    // The person is far from the end, at 2530, and is still taken there by a new message: 102 rows
    // and the 400 pixels make 5500.
    await change({ items: run(50, 152) });
    expect(list().scrollTop).toBe(102 * 50 + 400);
  });

  it('shows the end when files begin to go out, and then leaves alone who reads above', async () => {
    layOut();
    const file = { isMine: true, attachment: { id: 'f', name: 'a', size: 1, mimeType: '' } };
    await open(run(0, 50));
    await scrollTo(30);
    // Pasting files shows the end at once, before any message for them is in the list.
    await paste([new File(['x'], 'a.png', { type: 'image/png' })], 'Files');
    expect(list().scrollTop).toBe(50 * 50);
    await scrollTo(30);
    // The file stands at the end under one id and then under another. Neither may pull the person
    // down again, since the end was already shown when the files were pasted.
    for (const id of ['bubble', 'message']) {
      await change({ items: [...run(0, 50), item(id, file)] });
      expect(list().scrollTop).toBe(30);
    }
  });

  it('lets the oldest go with a new message, unless the person uses something', async () => {
    layOut();
    vi.spyOn(Element.prototype, 'getBoundingClientRect').mockImplementation(function (
      this: Element,
    ) {
      // The stretches lie below each other, so the third one starts at 1000. Any other element
      // gets the index -1 and with it a place from -500 to 0, just above the first.
      const place = [...document.querySelectorAll('.chat-stretch')].indexOf(this);
      return new DOMRect(0, place * 500, 0, 500);
    });
    const onKeepFrom = vi.fn();
    await open(run(0, 200));
    // While messages are being selected nothing is let go. The next message, without a selection,
    // is the one that leads to the call with m100.
    await change({ onKeepFrom, items: run(0, 201), selection: SELECTION });
    await change({ items: run(0, 202), selection: undefined });
    expect(onKeepFrom.mock.calls).toEqual([['m100']]);
    await change({ items: run(100, 202) });
    // The open menu counts as use, so neither a hundred new messages nor fifty older ones may lead
    // to a second call.
    await act(async () => find('[data-message-ids=m201] .message-options')?.click());
    await change({ items: run(100, 302) });
    await change({ items: run(50, 302) });
    expect(onKeepFrom).toHaveBeenCalledOnce();
  });

  it('asks for older messages near the top, one page at a time', async () => {
    layOut();
    await open(run(100, 150));
    await change({ hasMore: true });
    await scrollTo(80);
    expect(onLoadMore).not.toHaveBeenCalled();
    // 80 pixels from the top is still too far and 79 is near enough.
    await scrollTo(79);
    expect(onLoadMore).toHaveBeenCalledTimes(1);
    await change({ loadingMore: true });
    // At 10 a page is already on its way and at 5 there are no more to fetch, so the count stays
    // at one.
    await scrollTo(10);
    await change({ loadingMore: false, hasMore: false });
    await scrollTo(5);
    expect(onLoadMore).toHaveBeenCalledTimes(1);
  });

  it('leads to a quoted message through at most twenty older pages', async () => {
    layOut();
    const quote = item('quote', { repliedToId: 'm0' });
    /** Each page brings one message; the quoted one comes with the last. */
    const openWithPages = async (count: number) => {
      await open([item('m100'), quote]);
      await change({ hasMore: true });
      await act(async () => find('.quote')?.click());
      // Plays the part of the screen that answers each request. With three pages the last one
      // brings m0 along with m97 to m100, while those before it only add one message each, m99 and
      // then m98.
      for (let page = 1; page <= count; page += 1) {
        await change({ loadingMore: true });
        const older = [...(page === count ? run(0, 1) : []), ...run(100 - page, 101)];
        await change({ items: [...older, quote], loadingMore: false });
      }
    };
    const highlighted = () => find<HTMLElement>('.chat-row-highlighted')?.dataset.messageIds;

    for (const pages of [3, 20]) {
      await openWithPages(pages);
      expect(highlighted()).toBe('m0');
      expect(onLoadMore).toHaveBeenCalledTimes(pages);
      await page.unmount();
      onLoadMore.mockClear();
    }
    // The quoted message would come with page 21, but the search has given up after twenty
    // requests, so nothing is highlighted.
    await openWithPages(21);
    expect(highlighted()).toBeUndefined();
    expect(onLoadMore).toHaveBeenCalledTimes(20);
  });

  it('fetches on while a page of pictures folds into too little to scroll', async () => {
    layOut();
    const pictures = run(0, 50).map((one) => ({ ...one, kind: 'image' as const, text: '' }));
    // The 25 pictures fold into one grid, a single row of 50 pixels in a window of 500. Nobody can
    // scroll there, so the view has to ask for more without a scroll event.
    await open(pictures.slice(25));
    await change({ hasMore: true, groupImages: true, renderImageGroup: () => <i /> });
    expect(page.container.querySelectorAll('i')).toHaveLength(1);
    list().scrollTop = 0;
    onLoadMore.mockClear();
    await change({ items: pictures });
    expect(onLoadMore).toHaveBeenCalledTimes(1);
    // This page ends without having brought anything. Asking again after it could go on without
    // end, so the count must stay at one.
    await change({ loadingMore: true });
    await change({ loadingMore: false });
    expect(onLoadMore).toHaveBeenCalledTimes(1);
  });

  it('reports messages that come twice, once', async () => {
    const logged = vi.spyOn(console, 'error').mockReturnValue();
    await open([...run(0, 2), ...run(0, 2)]);
    // The same two ids are repeated as before and m2 comes only once, so there is nothing new to
    // report.
    await change({ items: [...run(0, 2), ...run(0, 3)] });
    // Other errors may be logged too, such as React's about equal keys, so only the lines of the
    // chat are counted.
    const reports = logged.mock.calls.filter(([line]) => String(line).includes('[Chat]'));
    expect(reports).toHaveLength(1);
    expect(reports[0]?.[0]).toContain('La lista trae 2 id(s) repetido(s): m0, m1');
  });
});
