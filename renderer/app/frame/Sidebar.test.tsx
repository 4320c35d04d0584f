import { act } from 'react';
import { MemoryRouter, useLocation } from 'react-router';
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { type ConversationSummary, syncService, useMessagesStore } from '../../conversations';
import { changeAppLanguage, i18nReady } from '../../core/language';
import { noticeStore } from '../../core/notices';
import { render, signInAs, typeInto } from '../../core/testing';
import { DialogHost } from '../../core/ui';
import { ContactsStore } from '../../people';
import { Sidebar } from './Sidebar';

const BEA = { id: 'ana_bea', user_id: 'bea', username: 'bea', last_message: 'Hola' };
const TEAM = { id: 'team', user_id: 'team', username: 'Equipo', is_group: true };
const PLANNING = {
  id: 'meeting_m1',
  user_id: 'm1',
  username: 'Planificación',
  is_meeting: true,
  meeting_id: 'm1',
};
const MEETING_LIST_KEY = 'kolo_meeting_convos_ana';

/** Stand for what the stores do. */
const messages = {
  loadConversations: vi.fn(async () => {}),
  clearConversation: vi.fn(async () => true),
  deleteConversation: vi.fn(async () => true),
};
const people = {
  loadContacts: vi.fn(async () => {}),
  bloquear: vi.fn(async () => true),
  desbloquear: vi.fn(async () => true),
};

let page: Awaited<ReturnType<typeof render>>;
let location: ReturnType<typeof useLocation>;

beforeAll(async () => {
  await i18nReady;
  await changeAppLanguage('es');
});

beforeEach(async () => {
  signInAs('ana');
  useMessagesStore.setState({ ...useMessagesStore.getInitialState(), ...messages });
  ContactsStore.setState({ ...ContactsStore.getInitialState(), ...people });
  await open([BEA, TEAM, PLANNING]);
});

afterEach(async () => {
  await page.unmount();
  vi.clearAllMocks();
  vi.restoreAllMocks();
  localStorage.clear();
  noticeStore.getState().ocultar();
});

function Address() {
  location = useLocation();
  return null;
}

async function open(conversations: ConversationSummary[]) {
  useMessagesStore.setState({ conversations });
  page = await render(
    <MemoryRouter>
      <Sidebar />
      <Address />
      <DialogHost />
    </MemoryRouter>,
  );
}

const all = (selector: string) => [...page.container.querySelectorAll<HTMLElement>(selector)];
const names = () => all('.conversation-name').map((name) => name.textContent);
const listText = () => all('[role=tabpanel]')[0]?.textContent;
const click = (element: HTMLElement | undefined) => act(async () => element?.click());

/** By what is written on it, or by its label. */
function button(name: string): HTMLElement | undefined {
  return all('button, a').find(
    (one) => one.textContent === name || one.getAttribute('aria-label') === name,
  );
}

async function press(...keys: string[]) {
  for (const key of keys) {
    const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true });
    await act(async () => document.activeElement?.dispatchEvent(event));
  }
}

const search = (text: string) => typeInto(all('input')[0], text);

/** Opens the menu of the row with this name, and chooses there. */
async function choose(name: string, entry: string) {
  await click(all('.conversation-options')[names().indexOf(name)]);
  await click(button(entry));
}

it('leads to the screens without addresses, which mean nothing outside', async () => {
  await click(button('Contactos'));
  expect(location.pathname).toBe('/contacts');
  expect(all('a')).toEqual([]);
});

it('opens a chat with what is known about it, and the chat of a meeting among the meetings', async () => {
  await click(all('.conversation-open')[0]);
  expect(location).toMatchObject({
    pathname: '/chat/ana_bea',
    state: { conversationId: 'ana_bea', username: 'bea', userId: 'bea', isGroup: false },
  });
  await click(all('.conversation-open')[2]);
  expect(location).toMatchObject({ pathname: '/meetings/m1/chat', state: null });
  expect(all('.conversation-open').map((row) => row.getAttribute('aria-current'))).toEqual([
    null,
    null,
    'page',
  ]);
});

it('finds a conversation by filter and name, also after it was folded in between', async () => {
  await click(button('Grupos'));
  expect(names()).toEqual(['Equipo']);
  await search('planificacion');
  expect(listText()).toBe('No se encontraron conversaciones');
  await click(button('Plegar el menú'));
  expect(names()).toEqual([]);
  await click(button('Chats'));
  await click(button('Todos'));
  expect(names()).toEqual(['Planificación']);
});

it('is folded again at the next start, and counts what waits meanwhile', async () => {
  await click(button('Plegar el menú'));
  await page.unmount();
  await open([
    { ...BEA, unread_count: 70 },
    { ...TEAM, unread_count: 50 },
  ]);
  expect(button('Chats')?.textContent).toBe('99+');
  expect(button('Chats')?.title).toBe('120 chats sin leer');
});

it('leads the keys from row to row, and back to where they were', async () => {
  const focused = () => document.activeElement?.querySelector('.conversation-name')?.textContent;
  await act(async () => all('.conversation-open')[0]?.focus());
  await press('ArrowDown', 'ArrowDown');
  expect(focused()).toBe('Planificación');
  await press('ArrowDown');
  expect(focused()).toBe('bea');
  await press('End');
  const stops = all('.conversation-open').map((row) => row.tabIndex);
  expect([focused(), stops]).toEqual(['Planificación', [-1, -1, 0]]);
});

it('draws a few of thousands of conversations, and any of them when it is needed', async () => {
  await page.unmount();
  await open(Array.from({ length: 5000 }, (_, n) => ({ ...BEA, id: `c${n}`, username: `p${n}` })));
  expect(names().length).toBeLessThan(60);
  await act(async () => all('.conversation-open')[0]?.focus());
  await press('ArrowUp');
  expect(document.activeElement?.textContent).toContain('p4999');
});

it('empties and deletes a conversation only when the person says yes', async () => {
  await choose('bea', 'Vaciar chat');
  await click(button('Cancelar'));
  expect(messages.clearConversation).not.toHaveBeenCalled();
  expect(all('dialog, [role=menu]')).toEqual([]);
  await choose('bea', 'Vaciar chat');
  await click(all('dialog .button-danger')[0]);
  expect(messages.clearConversation).toHaveBeenCalledExactlyOnceWith('ana_bea');
  expect(noticeStore.getState().aviso).toBeNull();

  messages.deleteConversation.mockResolvedValueOnce(false);
  await choose('Equipo', 'Eliminar conversación');
  await click(button('Eliminar'));
  expect(messages.deleteConversation).toHaveBeenCalledExactlyOnceWith('team');
  expect(noticeStore.getState().aviso).toMatchObject({
    tipo: 'error',
    mensaje: 'No se pudo eliminar la conversación. Intenta de nuevo.',
  });
});

it('only hides the messages of a meeting, and offers to empty none', async () => {
  await click(all('.conversation-options')[2]);
  expect(all('[role=menuitem]').map((entry) => entry.textContent)).toEqual([
    'Eliminar conversación',
  ]);
  await press('Escape');

  localStorage.setItem(MEETING_LIST_KEY, JSON.stringify([{ id: 'm1', lastMessageTime: 7 }]));
  await choose('Planificación', 'Eliminar conversación');
  await click(button('Eliminar'));
  expect(messages.deleteConversation).not.toHaveBeenCalled();
  expect(JSON.parse(localStorage.getItem(MEETING_LIST_KEY) ?? '')).toMatchObject([
    { id: 'm1', deletedUpTo: 7 },
  ]);
  expect(messages.loadConversations).toHaveBeenCalledTimes(2);
});

it('blocks a person after a question, lets them in without one, and tells when it failed', async () => {
  await click(all('.conversation-options')[1]);
  expect(all('[role=menuitem]').map((entry) => entry.textContent)).toEqual([
    'Vaciar chat',
    'Eliminar conversación',
  ]);
  await press('Escape');

  people.bloquear.mockResolvedValueOnce(false);
  await choose('bea', 'Bloquear');
  expect(all('dialog')[0]?.textContent).toContain('¿Bloquear a bea?');
  await click(all('dialog .button-danger')[0]);
  expect(people.bloquear).toHaveBeenCalledExactlyOnceWith('bea');
  expect(all('dialog')[0]?.textContent).toContain('No se ha podido. Inténtalo otra vez.');
  await click(button('Entendido'));

  await act(async () => ContactsStore.setState({ bloqueados: new Set(['bea']) }));
  await choose('bea', 'Desbloquear');
  expect(people.desbloquear).toHaveBeenCalledExactlyOnceWith('bea');
  expect(all('dialog')).toEqual([]);
});

it('offers to try again when the first conversations could not be fetched', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  await act(async () => useMessagesStore.setState({ conversations: [], isLoading: false }));
  expect(listText()).toBe('No tienes conversaciones');

  await act(async () => useMessagesStore.setState({ laPrimeraCargaFallo: true }));
  const sync = vi.spyOn(syncService, 'sync').mockResolvedValue(false);
  await click(button('Reintentar'));
  expect(listText()).toContain('No se han podido cargar las conversaciones');
  sync.mockResolvedValue(true);
  await click(button('Reintentar'));
  expect(listText()).toBe('No tienes conversaciones');
});
