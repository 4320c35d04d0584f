import { logFailure, logger } from '../core/log';
import {
  asList,
  asRecord,
  readText,
  readTime,
  requestService,
  type ServiceRequest,
} from '../core/net';
import { currentAccountId, getAuthToken, sameAccount } from '../core/session';
import { toContact, toUserInfo } from './answers';
import { type Contact, inOrder, type UserInfo } from './contact';

const CACHE_TTL = 5000;
/** The service looks for nobody by less. */
export const MIN_QUERY_LENGTH = 3;
const MAX_USERS_PER_REQUEST = 100;
const MAX_PRESENCES_PER_REQUEST = 50;

export interface UserSearch {
  query: string;
  limit?: number;
  offset?: number;
}

export interface FoundUsers {
  users: UserInfo[];
  hasMore: boolean;
  total: number;
}

export interface UserPresence {
  isOnline: boolean;
  lastSeen?: Date;
}

interface AskOptions extends ServiceRequest {
  /** The service's own words say best why it refused. */
  quotesRefusal?: boolean;
}

interface HeldContacts {
  accountId: string | null;
  contacts: Contact[];
  time: number;
}

interface ContactsRequest {
  accountId: string | null;
  contacts: Promise<Contact[]>;
}

/** The people of the service. All requests reject when they fail, and none is tried again. */
export class ContactsService {
  private static readonly instance = new ContactsService();
  private contactsCache: HeldContacts | null = null;
  private pendingRequest: ContactsRequest | null = null;

  static getInstance(): ContactsService {
    return ContactsService.instance;
  }

  async searchUsers({ query, limit = 10, offset = 0 }: UserSearch): Promise<FoundUsers> {
    if (!getAuthToken() || query.length < MIN_QUERY_LENGTH) {
      return { users: [], hasMore: false, total: 0 };
    }
    const search = new URLSearchParams({ q: query, limit: `${limit}`, offset: `${offset}` });
    const { data, pagination } = await ask(`/users/search?${search}`, 'Search failed');
    const users = asList(data).map((user) => ({
      ...toUserInfo(user),
      isOnline: false,
      lastSeen: undefined,
    }));
    if (!pagination) return { users, hasMore: false, total: users.length };
    const page = asRecord(pagination);
    const total = Number(page.total);
    return { users, hasMore: Number(page.offset) + Number(page.limit) < total, total };
  }

  /** Asked by many at once, and often: one request serves them all, and its answer for a while. */
  async getContacts(): Promise<Contact[]> {
    if (!getAuthToken()) return [];
    const accountId = currentAccountId();
    const { contactsCache: held, pendingRequest: pending } = this;
    if (held && sameAccount(held.accountId, accountId) && Date.now() - held.time < CACHE_TTL) {
      return held.contacts;
    }
    if (pending && sameAccount(pending.accountId, accountId)) return pending.contacts;

    const request = { accountId, contacts: fetchContacts() };
    this.pendingRequest = request;
    // The next account may have asked for its own meanwhile.
    const isLatest = () => this.pendingRequest === request;
    try {
      const contacts = await request.contacts;
      if (isLatest()) this.contactsCache = { accountId, contacts, time: Date.now() };
      return contacts;
    } finally {
      if (isLatest()) this.pendingRequest = null;
    }
  }

  /** The failure has the service's `status`. */
  async addContact(userId: string): Promise<Contact> {
    const { data } = await ask('/contacts', 'Add contact failed', {
      method: 'POST',
      body: { userId },
      quotesRefusal: true,
    });
    this.invalidateCache();
    const entry = asRecord(data);
    return toContact(toUserInfo(entry.user), readText(entry, 'id'));
  }

  /** Takes the id of the entry in the contact list. */
  async removeContact(contactId: string): Promise<void> {
    const path = `/contacts/${encodeURIComponent(contactId)}`;
    await send(path, 'Remove contact failed', { method: 'DELETE' });
    this.invalidateCache();
  }

  getFrequentContacts(limit = 5): Promise<Contact[]> {
    return fetchPartners('frequent', limit, 'Get frequent contacts failed');
  }

  getRecentContacts(limit = 5): Promise<Contact[]> {
    return fetchPartners('recent', limit, 'Get recent contacts failed');
  }

  async getUserInfo(username: string): Promise<UserInfo> {
    const path = `/users/${encodeURIComponent(username)}`;
    const { data } = await ask(path, 'Get user info failed', { quotesRefusal: true });
    return toUserInfo(data);
  }

  async getUserInfoById(id: string): Promise<UserInfo> {
    const path = `/users/by-id/${encodeURIComponent(id)}`;
    const { data } = await ask(path, 'Get user info by ID failed', { quotesRefusal: true });
    return toUserInfo(data);
  }

  /** One profile for each person whom the service knows, of the first 100. */
  async getUsersInfoByIds(ids: string[]): Promise<UserInfo[]> {
    if (ids.length === 0) return [];
    if (ids.length > MAX_USERS_PER_REQUEST) {
      logger.contacts.warn('getUsersInfoByIds: Limitando a 100 usuarios');
    }
    const { data } = await ask('/users/batch', 'Get users batch failed', {
      method: 'POST',
      body: { user_ids: ids.slice(0, MAX_USERS_PER_REQUEST) },
      quotesRefusal: true,
    });
    return asList(data).map((user) => ({ ...toUserInfo(user), isContact: false }));
  }

  /** Nothing also when the contacts can't be had. */
  async getContactByUserId(userId: string): Promise<Contact | undefined> {
    try {
      const contacts = await this.getContacts();
      return contacts.find((contact) => [contact.userId, contact.odooId].includes(userId));
    } catch {
      return undefined;
    }
  }

  async getUsersPresence(usernames: string[]): Promise<Record<string, UserPresence>> {
    if (!getAuthToken() || usernames.length === 0) return {};
    if (usernames.length > MAX_PRESENCES_PER_REQUEST) {
      throw new Error('Máximo 50 usernames por request');
    }
    const search = new URLSearchParams({ usernames: usernames.join(',') });
    const { data } = await ask(`/users/presence/bulk?${search}`, 'Get presence failed');
    const presences = Object.entries(asRecord(asRecord(data).presence));
    return Object.fromEntries(presences.map(([name, presence]) => [name, toPresence(presence)]));
  }

  async updateMyPresence(isOnline: boolean): Promise<void> {
    if (!getAuthToken()) return;
    const request = { method: 'POST', body: { isOnline } } as const;
    await send('/users/presence', 'Update presence failed', request);
  }

  async getMyPresence(): Promise<UserPresence & { updatedAt?: Date }> {
    if (!getAuthToken()) return { isOnline: false };
    const { data } = await ask('/users/presence', 'Get my presence failed');
    return { ...toPresence(data), updatedAt: readTime(asRecord(data), 'updatedAt') };
  }

  invalidateCache(): void {
    this.contactsCache = null;
  }
}

export const contactsService = ContactsService.getInstance();

async function fetchContacts(): Promise<Contact[]> {
  const { data } = await ask('/contacts', 'Get contacts failed');
  const contacts = asList(data).map((one) => {
    const entry = asRecord(one);
    const user = toUserInfo(entry.user);
    return {
      ...toContact(user, readText(entry, 'id')),
      userId: user.id,
      lastSeen: user.lastSeen,
      addedAt: readTime(entry, 'createdAt', 'created_at') ?? new Date(),
    };
  });
  return inOrder(contacts);
}

/** The people whom the user has written with. */
async function fetchPartners(
  order: 'frequent' | 'recent',
  limit: number,
  failure: string,
): Promise<Contact[]> {
  if (!getAuthToken()) return [];
  const { data } = await ask(`/contacts/${order}?limit=${limit}`, failure);
  return asList(data).map((one) => {
    const user = toUserInfo(one);
    const { id, preferredLanguage = 'es', lastSeen } = user;
    return { ...toContact(user), userId: id, preferredLanguage, lastSeen };
  });
}

function toPresence(presence: unknown): UserPresence {
  const fields = asRecord(presence);
  return { isOnline: Boolean(fields.isOnline), lastSeen: readTime(fields, 'lastSeen') };
}

async function ask(
  path: string,
  failure: string,
  options?: AskOptions,
): Promise<Record<string, unknown>> {
  const answer = await send(path, failure, options);
  return asRecord(await answer.json());
}

function send(path: string, failure: string, options: AskOptions = {}): Promise<Response> {
  const ask = async () => {
    const answer = await requestService(path, options);
    if (answer.ok) return answer;
    const { message } = options.quotesRefusal ? asRecord(await answer.json()) : {};
    throw Object.assign(new Error(String(message || `${failure}: ${answer.status}`)), {
      status: answer.status,
    });
  };
  return logFailure(`[ContactsService] ${failure}:`, ask, logger.contacts);
}
