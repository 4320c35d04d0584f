import i18next from 'i18next';
import { create } from 'zustand';
import { refCountedSubscription } from '../core/helpers';
import { logger } from '../core/log';
import { asRecord, avatarAfter, readText, resolveAvatarUrl, wish } from '../core/net';
import { currentAccountId, sameAccount } from '../core/session';
import {
  addListeners,
  type CallEvents,
  callSocketService,
  type MessagingEvents,
  messagingSocketService,
} from '../core/sockets';
import { serviceNow } from '../core/times';
import { watchAccount } from '../store';
import { toContact } from './answers';
import { isBlocked } from './blocks';
import { blocksService } from './blocksService';
import { type Contact, inOrder } from './contact';
import { contactsService } from './contactsService';
import { onBlocked } from './neededFromAbove';
import {
  applyOnlineOverlay,
  type OnlineOverlay,
  readOnlineUsers,
  withMember,
  withPresence,
} from './onlineOverlay';
import { announcePresence } from './ownPresence';

const ALREADY_A_CONTACT = 409;

type ProfileChange = MessagingEvents['user_profile_updated'];

export interface ContactsState {
  /** By their names. */
  contacts: Contact[];
  /** They have been read: who isn't among them is none. */
  areContactsKnown: boolean;
  frequentContacts: Contact[];
  /** Of the latest search. */
  searchResults: Contact[];
  laBusquedaFallo: boolean;
  /** The contacts are being fetched, or a search runs. */
  isLoading: boolean;
  error: string | null;
  /** Nothing until the service has told it. */
  presenciaEnLinea: OnlineOverlay | null;
  /** The ids of those whom this account has blocked; nothing until they have been read. */
  bloqueados: ReadonlySet<string> | null;

  /** No action rejects. Failures are in the state, or in the answer. */
  loadContacts(): Promise<void>;
  loadFrequentContacts(): Promise<void>;
  searchUsers(query: string): Promise<void>;
  clearSearch(): void;
  addContact(userId: string): Promise<boolean>;
  /** Takes the id of the entry in the contact list. */
  removeContact(contactId: string): Promise<boolean>;
  isUserContact(userId: string): boolean;

  updateContactStatus(userId: string, isOnline: boolean, username?: string): void;
  updateContactProfile(change: ProfileChange): void;

  estaBloqueado(userId: string): boolean;
  /** Shows at once, and is taken back when the service refuses. */
  bloquear(userId: string): Promise<boolean>;
  desbloquear(userId: string): Promise<boolean>;
  recargarBloqueados(): Promise<void>;

  /** Listens for as long as somebody holds on to it; the answer lets go. */
  setupSocketListeners(): () => void;
}

let contactsLoad: { accountId: string | null; end: Promise<void> } | undefined;
/** Since the last break of the line. */
let renewal: Promise<void> = Promise.resolve();
let latestQuery: string | null = null;

/** The people whom the user deals with. */
export const ContactsStore = create<ContactsState>()((set, get) => ({
  contacts: [],
  areContactsKnown: false,
  frequentContacts: [],
  searchResults: [],
  laBusquedaFallo: false,
  isLoading: false,
  error: null,
  presenciaEnLinea: null,
  bloqueados: null,

  loadContacts() {
    const accountId = currentAccountId();
    if (contactsLoad && sameAccount(contactsLoad.accountId, accountId)) return contactsLoad.end;
    const load = { accountId, end: readContacts() };
    contactsLoad = load;
    void load.end.then(() => {
      if (contactsLoad === load) contactsLoad = undefined;
    });
    return load.end;
  },

  async loadFrequentContacts() {
    const isSameAccount = watchAccount();
    try {
      const contacts = await contactsService.getFrequentContacts(5);
      if (!isSameAccount()) return;
      set({ frequentContacts: applyOnlineOverlay(contacts, get().presenciaEnLinea) });
    } catch (error) {
      logger.contacts.error('Error cargando contactos frecuentes:', error);
    }
  },

  async searchUsers(query) {
    if (!query.trim()) {
      latestQuery = null;
      set({ searchResults: [], isLoading: false, laBusquedaFallo: false });
      return;
    }
    latestQuery = query;
    const isSameAccount = watchAccount();
    const isLatest = () => latestQuery === query && isSameAccount();
    set({ isLoading: true, laBusquedaFallo: false });
    try {
      const { users } = await contactsService.searchUsers({ query });
      if (!isLatest()) return;
      const searchResults = users.map((user) => ({
        ...toContact(user),
        isContact: user.isContact,
      }));
      set({ searchResults, isLoading: false, laBusquedaFallo: false });
    } catch (error) {
      logger.contacts.error('Error buscando usuarios:', error);
      if (isLatest()) set({ searchResults: [], isLoading: false, laBusquedaFallo: true });
    }
  },

  clearSearch() {
    latestQuery = null;
    set({ searchResults: [], isLoading: false });
  },

  async addContact(userId) {
    const isSameAccount = watchAccount();
    try {
      const contact = await contactsService.addContact(userId);
      if (!isSameAccount()) return true;
      const { contacts } = get();
      if (!contacts.some(({ id }) => id === contact.id)) {
        set({ contacts: inOrder([...contacts, contact]) });
      }
      // Only of those whom the person knows does the service tell that they are there.
      callSocketService.requestOnlineUsers();
      markFoundAsContact(userId);
      return true;
    } catch (error) {
      if (asFailure(error).status === ALREADY_A_CONTACT) {
        markFoundAsContact(userId);
        // The list that is at hand doesn't know of it.
        contactsService.invalidateCache();
        void get().loadContacts();
        return true;
      }
      set({ error: asFailure(error).message || 'Error agregando contacto' });
      return false;
    }
  },

  async removeContact(contactId) {
    try {
      await contactsService.removeContact(contactId);
      set({ contacts: get().contacts.filter(({ id }) => id !== contactId) });
      return true;
    } catch (error) {
      set({ error: asFailure(error).message || 'Error eliminando contacto' });
      return false;
    }
  },

  isUserContact: (userId) => get().contacts.some((contact) => isOf(contact, userId)),

  updateContactStatus(userId, isOnline, username) {
    changeContacts((contact) => {
      const isNamed = username && contact.username.toLowerCase() === username.toLowerCase();
      if (!isNamed && !isOf(contact, userId)) return contact;
      return {
        ...contact,
        isOnline,
        lastSeen: isOnline ? contact.lastSeen : new Date(serviceNow()),
      };
    });
  },

  updateContactProfile(change) {
    const { user_id: userId, profile_picture_url: picture } = change;
    if (!userId) return;
    changeContacts((contact) => {
      if (!isOf(contact, userId)) return contact;
      return {
        ...contact,
        username: change.username ?? contact.username,
        displayName: change.display_name ?? contact.displayName,
        preferredLanguage: change.preferred_language ?? contact.preferredLanguage,
        avatarUrl:
          avatarAfter(picture && resolveAvatarUrl(picture), contact.avatarUrl) ?? undefined,
      };
    });
    set({ contacts: inOrder(get().contacts) });
  },

  estaBloqueado: (userId) => isBlocked(get().bloqueados, userId),
  bloquear: (userId) => changeBlock(userId, true),
  desbloquear: (userId) => changeBlock(userId, false),

  async recargarBloqueados() {
    const isSameAccount = watchAccount();
    const before = get().bloqueados;
    const bloqueados = await readBlocked();
    if (!bloqueados || !isSameAccount()) return;
    // What was pressed or told meanwhile may be newer than the answer.
    if (get().bloqueados !== before) return get().recargarBloqueados();
    set({ bloqueados });
  },

  setupSocketListeners: refCountedSubscription(contactsPresenceSetup),
}));

const { getState: get, setState: set } = ContactsStore;

/**
 * The contacts with the names that they have now. The service is only asked as long as it has never told them;
 * rejects where it still doesn't.
 */
export async function untilContactsKnown(): Promise<readonly Contact[]> {
  await renewal;
  if (!get().areContactsKnown) await get().loadContacts();
  const { areContactsKnown, contacts } = get();
  if (!areContactsKnown) throw new Error('The contacts could not be read');
  return contacts;
}

async function readContacts(): Promise<void> {
  const isSameAccount = watchAccount();
  set({ isLoading: true, error: null });
  try {
    await takeLatestContacts(isSameAccount);
    if (isSameAccount()) set({ isLoading: false });
  } catch (error) {
    if (!isSameAccount()) return;
    const text = asFailure(error).message || i18next.t('contacts.errors.loadFailed');
    set({ error: text, isLoading: false });
  }
}

async function takeLatestContacts(isSameAccount: () => boolean): Promise<void> {
  const idsOf = (contacts: Contact[]) => contacts.map(({ id }) => id).join();
  const before = idsOf(get().contacts);
  const contacts = await contactsService.getContacts();
  if (!isSameAccount()) return;
  // Somebody was added or removed meanwhile, of whom the answer may not know yet.
  const now = idsOf(get().contacts);
  if (now !== before && now !== idsOf(contacts)) {
    contactsService.invalidateCache();
    return takeLatestContacts(isSameAccount);
  }
  const { presenciaEnLinea } = get();
  set({ contacts: applyOnlineOverlay(contacts, presenciaEnLinea), areContactsKnown: true });
}

/** All pages; nothing when one of them can't be had. */
async function readBlocked(): Promise<Set<string> | undefined> {
  const ids = new Set<string>();
  for (let page = 1; ; page += 1) {
    const answer = await blocksService.losBloqueados(page);
    if (!answer) return undefined;
    const known = ids.size;
    for (const { userId } of answer.bloqueados) ids.add(userId);
    // A page may also bring nobody new: the list can grow shorter while it is being read.
    if (ids.size === known || ids.size >= answer.total) return ids;
  }
}

/** Nobody repeats what people changed while the line was down. */
function readAgain(): void {
  const { recargarBloqueados, loadFrequentContacts, frequentContacts } = get();
  void recargarBloqueados();
  if (frequentContacts.length > 0) void loadFrequentContacts();
  renewContacts();
}

/** The list stays as it is until there is a newer one. */
export function renewContacts(): void {
  renewal = readContactsAgain();
}

async function readContactsAgain(): Promise<void> {
  contactsService.invalidateCache();
  try {
    await takeLatestContacts(watchAccount());
  } catch (error) {
    logger.contacts.warn('👤 [ContactsStore] Los contactos se quedan como estaban:', error);
  }
}

async function changeBlock(userId: string, isIn: boolean): Promise<boolean> {
  if (!userId) return false;
  const isSameAccount = watchAccount();
  const before = get().bloqueados;
  const expected = withMember(before, userId, isIn);
  set({ bloqueados: expected });
  const isDone = await wish(`block ${userId}`, (options) =>
    isIn ? blocksService.bloquear(userId, options) : blocksService.desbloquear(userId, options),
  );
  // They have changed their mind meanwhile, and hear of that.
  if (isDone === undefined) return true;
  if (!isDone && isSameAccount()) {
    const { bloqueados } = get();
    // Other people may have been blocked meanwhile.
    const isUntouched = bloqueados === expected;
    set({
      bloqueados: isUntouched ? before : withMember(bloqueados, userId, isBlocked(before, userId)),
    });
  }
  if (isDone && isIn && isSameAccount()) onBlocked(userId);
  return isDone;
}

function contactsPresenceSetup(): () => void {
  const setBlocked = (isIn: boolean) => (payload: { user_id?: string }) => {
    if (!payload?.user_id) return;
    set({ bloqueados: withMember(get().bloqueados, payload.user_id, isIn) });
    if (isIn) onBlocked(payload.user_id);
  };
  const removers = [
    addListeners<CallEvents>(callSocketService, {
      connect: readAgain,
      online_users_list: takeOnlineUsers,
      user_status_changed: takeUserStatus,
      user_blocked: setBlocked(true),
      user_unblocked: setBlocked(false),
    }),
    addListeners<MessagingEvents>(messagingSocketService, {
      connect: renewContacts,
      user_profile_updated: (change) => get().updateContactProfile(change),
    }),
    announcePresence(),
  ];
  if (callSocketService.isConnected()) readAgain();
  return () => {
    for (const remove of removers) remove();
  };
}

function takeOnlineUsers(payload: unknown): void {
  const { users } = asRecord(payload);
  if (!Array.isArray(users)) {
    logger.contacts.warn('👤 [ContactsStore] online_users_list sin lista de usuarios');
    return;
  }
  const presenciaEnLinea = readOnlineUsers(users);
  const { contacts, frequentContacts } = get();
  set({
    presenciaEnLinea,
    contacts: applyOnlineOverlay(contacts, presenciaEnLinea),
    frequentContacts: applyOnlineOverlay(frequentContacts, presenciaEnLinea),
  });
}

function takeUserStatus(payload: unknown): void {
  const status = asRecord(payload);
  const id = readText(status, 'odooId', 'odoo_id', 'userId', 'user_id');
  if (!id) {
    logger.contacts.warn('👤 [ContactsStore] user_status_changed sin identificador');
    return;
  }
  const username = readText(status, 'username');
  const isOnline = Boolean(status.isOnline ?? status.is_online) && status.active !== false;
  const { presenciaEnLinea: overlay } = get();
  if (overlay) set({ presenciaEnLinea: withPresence(overlay, { id, username, isOnline }) });
  get().updateContactStatus(id, isOnline, username);
}

function markFoundAsContact(userId: string): void {
  const mark = (found: Contact) => (isOf(found, userId) ? { ...found, isContact: true } : found);
  set({ searchResults: get().searchResults.map(mark) });
}

function changeContacts(change: (contact: Contact) => Contact): void {
  const { contacts, frequentContacts } = get();
  set({ contacts: contacts.map(change), frequentContacts: frequentContacts.map(change) });
}

function isOf(contact: Contact, userId: string): boolean {
  return [contact.userId, contact.odooId, contact.id].includes(userId);
}

function asFailure(error: unknown): { message?: string; status?: number } {
  return error instanceof Error ? error : {};
}
