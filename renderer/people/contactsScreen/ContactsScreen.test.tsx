import { act } from 'react';
import { type NavigateFunction, useNavigate } from 'react-router';
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import spanish from '../../../locales/es.json';
import { i18nReady } from '../../core/language';
import { callSocketService } from '../../core/sockets';
import {
  fakeService,
  type OpenedScreen,
  openScreen,
  PATIENCE,
  type Reply,
  signInAs,
} from '../../core/testing';
import { contactsService } from '../contactsService';
import { ContactsStore } from '../contactsStore';
import { ContactsScreen } from '.';

const { contacts: texts, chat, common, bloqueos } = spanish;
const HARUKA = { id: 'haruka', username: 'haruka.mori', display_name: 'Haruka Mori' };
const JONAS = { id: 'jonas', username: 'jonasweber', display_name: 'Jonas Weber' };

let service: ReturnType<typeof fakeService>;
let screen: OpenedScreen;
let goTo: NavigateFunction;

beforeAll(() => i18nReady);

beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
  vi.spyOn(callSocketService, 'connect').mockResolvedValue(false);
  signInAs('lucia');
  service = fakeService();
  service.replies['GET /contacts'] = { body: { data: [{ id: 'row-1', user: HARUKA }] } };
});

afterEach(async () => {
  await screen.unmount();
  contactsService.invalidateCache();
  ContactsStore.setState(ContactsStore.getInitialState(), true);
  signInAs(null);
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

const Screen = () => {
  goTo = useNavigate();
  return <ContactsScreen onCall={async () => {}} />;
};
const open = async () => {
  screen = await openScreen(<Screen />);
};

it('looks once for what was typed, and makes a friend of whom it finds', async () => {
  service.replies['GET /users/search'] = { body: { data: [{ ...JONAS, isContact: false }] } };
  service.replies['POST /contacts'] = { body: { data: { id: 'row-2', user: JONAS } } };
  await open();
  await screen.reads('Haruka Mori');
  await screen.type(texts.searchPlaceholder, 'jo');
  await screen.reads(texts.noResults);
  for (const text of ['jon', '@jonas']) await screen.type(texts.searchPlaceholder, text);
  await screen.reads('Jonas Weber');
  expect(service.count('GET /users/search')).toBe(1);

  await screen.press(texts.addContact);
  expect(screen.findAll(texts.addContact)).toEqual([]);
  await screen.type(texts.searchPlaceholder, '');
  await screen.press('Jonas Weber@jonasweber');
  expect(screen.text()).toBe(
    '/chat/jonas_lucia {"conversationId":"jonas_lucia","username":"jonasweber","userId":"jonas","isGroup":false}',
  );
});

it('lists people by the name that is shown, also who is new or has another one', async () => {
  const named = (id: string, username: string, name?: string) => ({
    id: `row-${id}`,
    user: { id, username, display_name: name },
  });
  const people = [
    named('1', 'a', 'Zoe'),
    named('2', 'ñu'),
    named('3', 'b', 'Óscar'),
    named('4', 'nil'),
  ];
  service.replies['GET /contacts'] = { body: { data: people } };
  service.replies['POST /contacts'] = { body: { data: { id: 'row-5', user: JONAS } } };
  await open();
  const names = () =>
    [...screen.container.querySelectorAll('.contact-name')].map(({ textContent }) => textContent);
  await screen.reads('Zoe');
  expect(names()).toEqual(['nil', 'ñu', 'Óscar', 'Zoe']);
  await act(async () => {
    await ContactsStore.getState().addContact('jonas');
    ContactsStore.getState().updateContactProfile({ user_id: '1', display_name: 'Ana' });
  });
  expect(names()).toEqual(['Ana', 'Jonas Weber', 'nil', 'ñu', 'Óscar']);
});

it('moves nobody down for frequent contacts that come late, and shows them the next time', async () => {
  let answer = (_: Reply) => {};
  service.replies['GET /contacts/frequent'] = () => new Promise((resolve) => (answer = resolve));
  await open();
  await screen.reads('Haruka Mori');
  answer({ body: { data: [JONAS] } });
  await act(() =>
    vi.waitFor(() => expect(ContactsStore.getState().frequentContacts).toHaveLength(1), PATIENCE),
  );
  expect(screen.text()).not.toContain('Jonas');
  await screen.unmount();
  await open();
  await screen.reads('Jonas Weber');
});

it('shows who was just added elsewhere, also when the person goes to the list from the list itself', async () => {
  const ofService = (...users: object[]) => {
    const data = users.map((user, place) => ({ id: `row-${place}`, user }));
    service.replies['GET /contacts'] = { body: { data } };
  };
  await ContactsStore.getState().loadContacts();
  ofService(HARUKA, JONAS);
  await open();
  await screen.reads('Jonas Weber');
  const [row] = screen.container.getElementsByClassName('contact-row');
  ofService(HARUKA, JONAS, { id: 'mira', username: 'mira' });
  await act(async () => goTo('/here'));
  await screen.reads('mira');
  // It was there all the while, or they would have lost their place in it.
  expect(row?.isConnected).toBe(true);
});

it('finds own contacts by a few letters, without asking the service', async () => {
  await open();
  await screen.reads('Haruka Mori');
  await screen.type(texts.searchPlaceholder, 'MÓR');
  expect(screen.text()).toContain('Haruka Mori');
  await screen.type(texts.searchPlaceholder, 'xy');
  await screen.reads(texts.noResults);
  expect(service.count('GET /users/search')).toBe(0);
});

it('keeps own contacts among those whom the service finds, each person once', async () => {
  const found = [{ ...JONAS, display_name: 'Morita' }, HARUKA];
  service.replies['GET /users/search'] = { body: { data: found } };
  service.replies['GET /contacts'] = {
    body: {
      data: [
        { id: 'row-1', user: HARUKA },
        { id: 'row-2', user: { id: 'mor', username: 'x', display_name: 'Mór' } },
      ],
    },
  };
  await open();
  await screen.reads('Haruka Mori');
  await screen.type(texts.searchPlaceholder, 'mor');
  expect(screen.text()).toContain('Haruka Mori');
  await screen.reads('Morita');
  const names = [...screen.container.querySelectorAll('.contact-name')];
  expect(names.map((name) => name.textContent)).toEqual(['Mór', 'Morita', 'Haruka Mori']);
  await act(async () => ContactsStore.getState().updateContactStatus(HARUKA.id, true));
  const online = screen.container.querySelectorAll(`[aria-description="${chat.online}"]`);
  expect([...online].map((row) => row.textContent)).toEqual([expect.stringContaining('Haruka')]);
});

it('shows what it found although the answer to an earlier text comes last', async () => {
  const searches = vi.spyOn(contactsService, 'searchUsers');
  const answers: ((reply: Reply) => void)[] = [];
  service.replies['GET /users/search'] = () => new Promise((resolve) => answers.push(resolve));
  await open();
  for (const text of ['jona', 'jonas']) {
    const count = answers.length;
    await screen.type(texts.searchPlaceholder, text);
    await vi.waitFor(() => expect(answers).toHaveLength(count + 1), PATIENCE);
  }
  const none = { body: { data: [] } };
  answers[1]?.(none);
  await screen.reads(texts.noResults);
  answers[0]?.(none);
  await act(() => vi.waitFor(() => expect(searches).toHaveResolvedTimes(2), PATIENCE));
  expect(screen.text()).toContain(texts.noResults);
});

it('blocks only after a yes, unblocks at once, and tells of a refusal', async () => {
  service.replies['POST /blocks'] = { status: 500 };
  await open();
  await screen.reads('Haruka Mori');
  await screen.press(chat.block);
  expect(screen.text()).toContain('¿Bloquear a Haruka Mori?');
  await screen.press(common.cancel);
  expect(service.count('POST /blocks')).toBe(0);

  const confirm = async () => {
    await screen.press(chat.block);
    await screen.container.querySelector<HTMLElement>('dialog .button-danger')?.click();
  };
  await confirm();
  await screen.reads(bloqueos.failed);
  await screen.press(common.understood);
  service.replies['POST /blocks'] = {};
  service.replies['DELETE /blocks/haruka'] = {};
  await confirm();
  await vi.waitFor(() => expect(screen.findAll(chat.unblock)).toHaveLength(1), PATIENCE);
  await screen.press(chat.unblock);
  expect(screen.findAll(chat.block)).toHaveLength(1);
  expect(service.count('DELETE /blocks/haruka')).toBe(1);
});

it('never says that there is nobody before the answer has come', async () => {
  let answer = (_: Reply) => {};
  service.replies['GET /contacts'] = () => new Promise((resolve) => (answer = resolve));
  const clearSearch = vi.spyOn(ContactsStore.getState(), 'clearSearch');
  await open();
  await vi.waitFor(() => expect(clearSearch).toHaveBeenCalled(), PATIENCE);
  expect(screen.text()).toBe(texts.title);
  answer({ status: 500 });
  await screen.reads(texts.errors.loadFailed);

  service.replies['GET /contacts'] = { body: { data: [] } };
  await screen.press(common.retry);
  await screen.reads(texts.noContacts);
  await screen.type(texts.searchPlaceholder, 'nobody');
  expect(screen.text()).toBe(texts.title);
  await screen.reads(texts.errors.searchFailed);
});
