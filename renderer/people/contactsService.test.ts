import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { API_HOST, API_HTTP } from '../core/constants';
import { fakeService, signInAs } from '../core/testing';
import { userHandle, visibleUsername } from './contact';
import { contactsService } from './contactsService';

const ORIGIN = API_HTTP + API_HOST;
const SOME_ID = '2f1c8d60-0b7a-4c53-9f5e-6d1f0a9b7c21';

let service: ReturnType<typeof fakeService>;

beforeEach(() => {
  vi.spyOn(console, 'warn').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
  service = fakeService();
  signInAs('ana');
});

afterEach(() => {
  contactsService.invalidateCache();
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

function contactOf(id: string) {
  const user = { id, username: id, preferred_language: 'en', lastSeen: '2026-01-02T03:04:05Z' };
  return { id: `row-${id}`, created_at: '2026-01-01T00:00:00Z', user };
}

describe('the contact list', () => {
  it('is fetched once for all who ask, and again when it is five seconds old', async () => {
    vi.useFakeTimers();
    service.replies['GET /contacts'] = { body: { data: [contactOf('bea')] } };
    const [first, second] = await Promise.all([
      contactsService.getContacts(),
      contactsService.getContacts(),
    ]);
    expect(second).toBe(first);
    vi.advanceTimersByTime(4000);
    await contactsService.getContacts();
    expect(service.count('GET /contacts')).toBe(1);
    vi.advanceTimersByTime(2000);
    await contactsService.getContacts();
    expect(service.count('GET /contacts')).toBe(2);
  });

  it('tells the entry from its person', async () => {
    service.replies['GET /contacts'] = { body: { data: [contactOf('bea')] } };
    expect(await contactsService.getContacts()).toEqual([
      {
        id: 'row-bea',
        userId: 'bea',
        odooId: 'bea',
        username: 'bea',
        preferredLanguage: 'en',
        isOnline: false,
        lastSeen: new Date('2026-01-02T03:04:05Z'),
        addedAt: new Date('2026-01-01T00:00:00Z'),
      },
    ]);
    expect(await contactsService.getContactByUserId('bea')).toMatchObject({ id: 'row-bea' });
  });

  it('never reaches the next account, however late it comes', async () => {
    const answers: ((id: string) => void)[] = [];
    service.replies['GET /contacts'] = () =>
      new Promise((resolve) => {
        answers.push((id) => resolve({ body: { data: [contactOf(id)] } }));
      });
    const ofAna = contactsService.getContacts();
    signInAs('ben');
    const ofBen = contactsService.getContacts();
    answers[1]?.('bens-friend');
    expect(await ofBen).toMatchObject([{ odooId: 'bens-friend' }]);
    answers[0]?.('anas-friend');
    expect(await ofAna).toMatchObject([{ odooId: 'anas-friend' }]);
    expect(await contactsService.getContacts()).toMatchObject([{ odooId: 'bens-friend' }]);
    expect(service.count('GET /contacts')).toBe(2);
  });
});

it('asks for nobody by two letters', async () => {
  const nobody = { users: [], hasMore: false, total: 0 };
  expect(await contactsService.searchUsers({ query: 'be' })).toEqual(nobody);
  expect(service.requests).toEqual([]);
});

it('asks for a hundred people at once, and reads columns that may be empty', async () => {
  service.replies['POST /users/batch'] = {
    body: {
      data: [
        { id: 'a', username: 'a', display_name: { Valid: false, String: 'x' } },
        { id: 'b', username: 'b', display_name: { Valid: true, String: 'Bea' } },
      ],
    },
  };
  const people = await contactsService.getUsersInfoByIds(Array.from({ length: 130 }, String));
  expect(people.map(({ displayName }) => displayName)).toEqual([undefined, 'Bea']);
  expect(service.requests[0]?.body).toEqual({
    user_ids: Array.from({ length: 100 }, String),
  });
});

it.each([
  ['/pictures/bea.jpg', `${ORIGIN}/pictures/bea.jpg`],
  [`${ORIGIN}/bea.jpg`, `${ORIGIN}/bea.jpg`],
  ['https://elsewhere.example/bea.jpg', undefined],
  ['null', undefined],
  ['/pictures/', undefined],
])('of the picture %j it gives %j', async (profile_picture_url, avatar) => {
  service.replies['GET /users/bea'] = { body: { data: { id: 'b', profile_picture_url } } };
  expect((await contactsService.getUserInfo('bea')).avatar).toBe(avatar);
});

it('passes on why the service refuses, with the status', async () => {
  service.replies['POST /contacts'] = { status: 409, body: { message: 'Ya está.' } };
  await expect(contactsService.addContact('bea')).rejects.toMatchObject({
    message: 'Ya está.',
    status: 409,
  });
  await expect(contactsService.removeContact('x')).rejects.toThrow('Remove contact failed: 404');
});

it.each([
  [{ username: ' bea ', userId: SOME_ID }, '@bea'],
  [{ username: SOME_ID, userId: 'other', displayName: ' Bea ' }, 'Bea'],
  [{ username: 'BEA', userId: 'bea' }, ''],
])('calls %j %j', (person, handle) => {
  expect(userHandle(person)).toBe(handle);
  expect(visibleUsername(person.username, person.userId)).toBe(
    handle.startsWith('@') ? handle.slice(1) : undefined,
  );
});
