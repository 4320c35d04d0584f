import { act, useState } from 'react';
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { i18nReady } from '../../core/language';
import { render } from '../../core/testing';
import type { ChatAdapter, ChatItem, ChatSelection } from '../types';
import { ChatMessageItem, type ChatMessageItemProps } from './ChatMessageItem';
import { CHAT_CAPABILITIES } from './useChatAdapter';

const ITEM: ChatItem = {
  id: 'm1',
  text: 'Hola',
  isMine: true,
  author: { id: 'me', name: 'Lucía', isGuest: false },
  sentAt: new Date(2026, 4, 1, 9, 5).getTime(),
  edited: false,
  kind: 'text',
  status: 'read',
  repliedToId: null,
  translation: { text: 'Hello', toLang: 'en' },
  raw: {},
};
const edit = vi.fn<ChatAdapter['edit']>();
const ADAPTER: ChatAdapter = {
  myId: 'me',
  capabilities: CHAT_CAPABILITIES,
  items: [],
  typingNames: [],
  onTyping() {},
  canWrite: true,
  canEdit: ({ isMine }) => isMine,
  canDelete: () => true,
  send: async () => ({ ok: true }),
  edit,
  remove: vi.fn(async () => ({ ok: true })),
  translate: async () => ({ ok: true }),
  getById: () => undefined,
};
const renderBody = vi.fn((item: ChatItem) => <p>{item.text}</p>);

let page: Awaited<ReturnType<typeof render>>;
let change: (props: Partial<ChatMessageItemProps>) => Promise<void>;

beforeAll(() => i18nReady);
beforeEach(() => {
  edit.mockReset().mockResolvedValue({ ok: true });
  renderBody.mockClear();
});
afterEach(async () => {
  await page.unmount();
  vi.restoreAllMocks();
});

function Host({ given }: { given: Partial<ChatMessageItemProps> }) {
  const [props, setProps] = useState({ item: ITEM, adapter: ADAPTER, renderBody, ...given });
  change = (next) => act(async () => setProps({ ...props, ...next }));
  return <ChatMessageItem {...props} />;
}

async function show(given: Partial<ChatMessageItemProps> = {}) {
  page = await render(<Host given={given} />);
}

const find = <Kind extends Element>(selector: string) =>
  page.container.querySelector<Kind & HTMLElement>(selector);
const click = (selector: string) => act(async () => find(selector)?.click());
const bubble = () => find('.message-bubble')?.textContent;

async function openMenu() {
  await click('.message-options');
  return [...page.container.querySelectorAll<HTMLElement>('[role=menuitem]')];
}

async function choose(name: string) {
  const entry = (await openMenu()).find(({ textContent }) => textContent === name);
  await act(async () => entry?.click());
}

function press(key: string, options: KeyboardEventInit = {}) {
  const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...options });
  return act(async () => find('textarea')?.dispatchEvent(event));
}

async function write(text: string) {
  const field = find<HTMLTextAreaElement>('textarea');
  const set = Object.getOwnPropertyDescriptor(HTMLTextAreaElement.prototype, 'value')?.set;
  await act(async () => {
    set?.call(field, text);
    field?.dispatchEvent(new Event('input', { bubbles: true }));
  });
}

it('offers what can be done with a message, and nothing else', async () => {
  const callbacks = { onReply: vi.fn(), onTranslate() {}, onForward() {}, onInfo() {} };
  await show(callbacks);
  expect((await openMenu()).map(({ textContent }) => textContent)).toEqual([
    'Responder',
    'Corregir',
    'Traducir',
    'Copiar',
    'Reenviar',
    'Info',
    'Eliminar',
  ]);
  await page.unmount();

  await show({ ...callbacks, item: { ...ITEM, isMine: false, text: '' } });
  expect((await openMenu()).map(({ textContent }) => textContent)).toEqual([
    'Responder',
    'Reenviar',
    'Eliminar',
  ]);
  await page.unmount();

  const capabilities = { ...CHAT_CAPABILITIES, edit: false, delete: false };
  await show({ adapter: { ...ADAPTER, capabilities }, item: { ...ITEM, text: '' } });
  expect(find('.message-options')).toBeNull();
});

it('shows who speaks, when, and what became of the message', async () => {
  await show();
  expect(bubble()).toBe('HolaHello09:05');
  expect(find('[role=img]')?.title).toBe('Leído');
  await change({ item: { ...ITEM, edited: true, forwarded: true } });
  expect(bubble()).toBe('ReenviadoHolaHello09:05 • corregido');
  const author = { id: 'g', name: 'Ana', isGuest: true };
  await change({ item: { ...ITEM, isMine: false, author, sentAt: 0, translation: null } });
  expect(bubble()).toBe('Ana (invitado)Hola');
});

it('is drawn again only when something of its own changes', async () => {
  await show();
  await change({ adapter: { ...ADAPTER, items: [ITEM], typingNames: ['Ana'] } });
  expect(renderBody).toHaveBeenCalledTimes(1);
  await change({ adapter: { ...ADAPTER, canEdit: () => false } });
  await change({ item: { ...ITEM, status: 'sent' } });
  expect(renderBody).toHaveBeenCalledTimes(3);
});

it('corrects a message in its place, and keeps the text until that succeeds', async () => {
  await show();
  await choose('Corregir');
  await write(' Hola a todos ');
  await press('Enter', { isComposing: true });
  await press('Enter', { shiftKey: true });
  expect(edit).not.toHaveBeenCalled();

  edit.mockResolvedValueOnce({ ok: false }).mockRejectedValueOnce(new Error('Offline'));
  await press('Enter');
  await press('Enter');
  expect(find<HTMLTextAreaElement>('textarea')?.value).toBe(' Hola a todos ');
  await press('Enter');
  expect(edit.mock.calls).toEqual(Array(3).fill(['m1', 'Hola a todos']));
  expect(find('textarea')).toBeNull();

  for (const unchanged of ['  ', ' Hola']) {
    await choose('Corregir');
    await write(unchanged);
    await press('Enter');
    expect(find('textarea')).toBeNull();
  }
  await choose('Corregir');
  await write('Otra cosa');
  await press('Escape');
  expect(bubble()).toContain('Hola');
  expect(edit).toHaveBeenCalledTimes(3);
});

it('is chosen as a whole while messages are being selected', async () => {
  const selection: ChatSelection = {
    active: true,
    isSelected: () => true,
    isDisabled: () => false,
    onToggle: vi.fn(),
    onEnter() {},
  };
  await show({ selection });
  expect(bubble()).toBe('Hola09:05');
  expect(find('[role=img], .message-options')).toBeNull();
  expect(find<HTMLInputElement>('input')?.checked).toBe(true);
  await click('.message');
  await click('input');
  expect(selection.onToggle).toHaveBeenCalledTimes(2);
  await change({ selection: { ...selection, isDisabled: () => true } });
  await click('.message');
  expect(selection.onToggle).toHaveBeenCalledTimes(2);
});

it.each([
  [279, 800, 'up'],
  [280, 800, 'down'],
  [279, 500, 'down'],
])(
  'opens the menu with %i pixels to the end of a list in a window of %i %s',
  async (room, height, direction) => {
    await show();
    vi.spyOn(HTMLElement.prototype, 'offsetHeight', 'get').mockReturnValue(250);
    vi.stubGlobal('innerHeight', height);
    page.container.className = 'chat-view-messages';
    page.container.getBoundingClientRect = () => new DOMRect(0, 100, 600, height - 200);
    const button = find('.message-options');
    if (button)
      button.getBoundingClientRect = () => new DOMRect(500, height - 100 - room - 24, 24, 24);
    await openMenu();
    const top = Number.parseInt(find('[role=menu]')?.style.top ?? '', 10);
    expect(top).toBe(direction === 'up' ? 143 : height - 96 - room);
    vi.unstubAllGlobals();
  },
);
