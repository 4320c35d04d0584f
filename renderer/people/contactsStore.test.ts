import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { type CallEvents, callSocketService, messagingSocketService } from '../core/sockets';
import { fakeService, type Reply, signInAs } from '../core/testing';
import type { Contact } from './contact';
import { contactsService } from './contactsService';
import { ContactsStore, untilContactsKnown } from './contactsStore';
import { isConversationOnline } from './onlineOverlay';

const { getState: state, setState } = ContactsStore;
const initial = state();

let service: ReturnType<typeof fakeService>;

beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
  service = fakeService();
  signInAs('ana');
});

afterEach(() => {
  setState(initial, true);
  contactsService.invalidateCache();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

const listOf = (...ids: string[]) => ({
  body: { data: ids.map((id) => ({ id: `row-${id}`, user: { id, username: id } })) },
});

/** Holds each answer of a call back until it is given. */
function answerLater(call: string): ((reply: Reply) => void)[] {
  const answers: ((reply: Reply) => void)[] = [];
  service.replies[call] = () => new Promise((resolve) => answers.push(resolve));
  return answers;
}

describe('loading the contacts', () => {
  it('gives the next account its own, though those of the last are still under way', async () => {
    const answers = answerLater('GET /contacts');
    const ofAna = state().loadContacts();
    expect(state().loadContacts()).toBe(ofAna);
    signInAs('ben');
    const ofBen = state().loadContacts();
    answers[0]?.(listOf('anas-friend'));
    await ofAna;
    expect(state()).toMatchObject({ contacts: [], isLoading: true });
    answers[1]?.(listOf('bens-friend'));
    await ofBen;
    expect(state()).toMatchObject({ contacts: [{ odooId: 'bens-friend' }], isLoading: false });
  });

  it('keeps who was added while an older answer was on its way', async () => {
    const answers = answerLater('GET /contacts');
    service.replies['POST /contacts'] = {
      body: { data: { id: 'row-bea', user: { id: 'bea', username: 'bea' } } },
    };
    const loading = state().loadContacts();
    await state().addContact('bea');
    answers[0]?.(listOf('carl'));
    await vi.waitFor(() => expect(answers).toHaveLength(2));
    answers[1]?.(listOf('bea', 'carl'));
    await loading;
    expect(state()).toMatchObject({
      contacts: [{ odooId: 'bea' }, { odooId: 'carl' }],
      isLoading: false,
    });
  });

  it('tells of a failure and can be tried again', async () => {
    await state().loadContacts();
    expect(state()).toMatchObject({ error: 'Get contacts failed: 404', isLoading: false });
    service.replies['GET /contacts'] = listOf('bea');
    await state().loadContacts();
    expect(state()).toMatchObject({ error: null, contacts: [{ odooId: 'bea' }] });
  });
});

describe('a search', () => {
  const found = (id: string) => ({ body: { data: [{ id, username: id }] } });

  it.each<[string, () => unknown]>([
    ['a newer one', () => state().searchUsers('carmen')],
    ['its end', () => state().clearSearch()],
    ['a change of account', () => signInAs('ben')],
  ])('is forgotten after %s, also when it fails', async (_name, happen) => {
    const answers = answerLater('GET /users/search');
    const good = state().searchUsers('beatriz');
    const bad = state().searchUsers('beatriz');
    void happen();
    answers[0]?.(found('bea'));
    answers[1]?.('no answer');
    await Promise.all([good, bad]);
    expect(state()).toMatchObject({ searchResults: [], laBusquedaFallo: false });
  });

  it('tells when it failed', async () => {
    await state().searchUsers('beatriz');
    expect(state()).toMatchObject({ laBusquedaFallo: true, isLoading: false });
  });

  it('shows who has become a contact, also when they were one already', async () => {
    service.replies['GET /users/search'] = found('bea');
    service.replies['POST /contacts'] = { status: 409, body: { message: 'Ya está.' } };
    service.replies['GET /contacts'] = listOf('bea');
    await state().searchUsers('beatriz');
    expect(await state().addContact('bea')).toBe(true);
    expect(state().searchResults).toMatchObject([{ odooId: 'bea', isContact: true }]);
    await vi.waitFor(() => expect(state().contacts).toHaveLength(1));
    expect(state().isUserContact('bea')).toBe(true);
  });
});

describe('blocking', () => {
  it('shows at once, and takes back only what the service refused', async () => {
    setState({ bloqueados: new Set(['old']) });
    const answers = answerLater('POST /blocks');
    const refused = state().bloquear('bea');
    const accepted = state().bloquear('carl');
    expect(state().bloqueados).toEqual(new Set(['old', 'bea', 'carl']));
    answers[0]?.({ status: 500 });
    answers[1]?.({});
    expect(await Promise.all([refused, accepted])).toEqual([false, true]);
    expect(state().bloqueados).toEqual(new Set(['old', 'carl']));
  });

  it('is read page by page, and again when somebody was blocked meanwhile', async () => {
    const people = ['old', 'older', 'oldest'].map((user_id) => ({ user_id }));
    const pages: Reply[] = people.map((person) => ({ body: { blocked: [person], total: 3 } }));
    const answers = answerLater('GET /blocks');
    service.replies['POST /blocks'] = {};
    const reading = state().recargarBloqueados();
    await state().bloquear('old');
    for (const [at, page] of [...pages, ...pages].entries()) {
      await vi.waitFor(() => expect(answers.length).toBeGreaterThan(at));
      answers[at]?.(page);
    }
    await reading;
    expect(state().bloqueados).toEqual(new Set(['old', 'older', 'oldest']));
  });

  it('leaves an unread list unread when it is refused', async () => {
    expect(await state().bloquear('bea')).toBe(false);
    expect(state().bloqueados).toBeNull();
  });
});

describe('what people change', () => {
  const heard = (source: object, event: string, payload?: unknown) =>
    Reflect.get(source, 'bus').emit(event, payload);
  const contactWith = (profile: object) => ({
    body: { data: [{ id: 'row-bea', user: { id: 'bea', username: 'bea', ...profile } }] },
  });
  let release = () => {};

  beforeEach(() => {
    release = state().setupSocketListeners();
  });
  afterEach(() => release());

  it('while the line is down is read with the next connection, without a word on the screen', async () => {
    service.replies['GET /contacts'] = contactWith({ preferred_language: 'fr' });
    await state().loadContacts();
    service.replies['GET /contacts'] = contactWith({ preferred_language: 'en' });
    service.replies['GET /blocks'] = { body: { blocked: [{ user_id: 'carl' }] } };
    const isLoading = vi.fn();
    const stopWatching = ContactsStore.subscribe((now) => now.isLoading && isLoading());
    heard(callSocketService, 'connect');
    await vi.waitFor(() => expect(state().contacts[0]?.preferredLanguage).toBe('en'));
    await vi.waitFor(() => expect(state().bloqueados).toEqual(new Set(['carl'])));

    // A service that refuses takes nobody away.
    service.replies['GET /contacts'] = { status: 503 };
    heard(callSocketService, 'connect');
    await vi.waitFor(() => expect(service.count('GET /contacts')).toBe(3));
    expect(state()).toMatchObject({ contacts: [{ odooId: 'bea' }], error: null });
    expect(isLoading).not.toHaveBeenCalled();
    stopWatching();
  });

  it('is known to who needs a name, and asked for only after a break', async () => {
    service.replies['GET /contacts'] = contactWith({});
    const hear = (event: string, payload?: object) => {
      const listeners = Reflect.get(messagingSocketService, 'listeners').get(event) ?? [];
      for (const listener of listeners) listener(payload);
    };
    const names = async () => (await untilContactsKnown()).map(({ username }) => username);
    expect(await names()).toEqual(['bea']);
    hear('user_profile_updated', { user_id: 'bea', username: 'bea2' });
    expect(await names()).toEqual(['bea2']);
    expect(service.count('GET /contacts')).toBe(1);
    service.replies['GET /contacts'] = contactWith({ username: 'bea3' });
    hear('connect');
    expect(await names()).toEqual(['bea3']);
  });

  it('is read at once where the line is up already', async () => {
    release();
    vi.spyOn(callSocketService, 'isConnected').mockReturnValue(true);
    release = state().setupSocketListeners();
    await vi.waitFor(() => expect(service.count('GET /contacts')).toBe(1));
    expect(service.count('GET /blocks')).toBe(1);
  });

  it('takes a picture away only when it is told so', async () => {
    service.replies['GET /contacts'] = contactWith({ profile_picture_url: '/bea.jpg' });
    await state().loadContacts();
    const picture = () => state().contacts[0]?.avatarUrl;
    state().updateContactProfile({ user_id: 'bea', username: 'bea2' });
    expect(picture()).toMatch(/bea\.jpg$/);
    state().updateContactProfile({ user_id: 'bea', profile_picture_url: null });
    expect(picture()).toBeUndefined();
  });
});

describe('who is online', () => {
  const [bea, carl] = ['bea', 'carl'].map(
    (id): Contact => ({ id: `row-${id}`, odooId: id, username: id, isOnline: false }),
  ) as [Contact, Contact];
  const shown = () => state().contacts.map(({ isOnline }) => isOnline);
  const hear = <Name extends keyof CallEvents>(event: Name, payload: CallEvents[Name]) =>
    Reflect.get(callSocketService, 'bus').emit(event, payload);
  let release = () => {};

  beforeEach(() => {
    setState({ contacts: [bea, carl] });
    release = state().setupSocketListeners();
  });
  afterEach(() => release());

  it('is told by the list and then by each change', () => {
    hear('user_status_changed', { user_id: 'bea', is_online: true });
    // Without the list nothing is known of all the others.
    expect([shown(), state().presenciaEnLinea]).toEqual([[true, false], null]);

    hear('online_users_list', { users: [{ id: 'bea', active: false }, { username: 'CARL' }] });
    expect(shown()).toEqual([false, true]);
    expect(state().contacts[0]?.lastSeen).toBeInstanceOf(Date);

    hear('user_status_changed', {
      user_id: 'carl',
      username: 'carl',
      is_online: true,
      active: false,
    });
    hear('user_status_changed', { user_id: 'dora', username: 'dora', is_online: true });
    expect(shown()).toEqual([false, false]);
    const isOnline = (row: object) => isConversationOnline(row, state().presenciaEnLinea);
    expect([isOnline({ username: 'Carl' }), isOnline({ user_id: 'dora' })]).toEqual([false, true]);
  });

  it('survives what makes no sense', () => {
    hear('online_users_list', { users: [{ id: 'bea' }, null, 'x'] as never });
    hear('online_users_list', { users: 'everybody' as never });
    hear('user_status_changed', { is_online: true });
    expect(shown()).toEqual([true, false]);
  });

  it('is followed until the last who needs it lets go', () => {
    const releaseSecond = state().setupSocketListeners();
    releaseSecond();
    releaseSecond();
    hear('user_blocked', { user_id: 'bea' });
    release();
    hear('user_blocked', { user_id: 'carl' });
    expect(state().bloqueados).toEqual(new Set(['bea']));
  });
});
