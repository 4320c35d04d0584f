import i18next from 'i18next';
import { foldForSearch } from '../core/helpers';
import { trimmedText } from '../core/net';

/** A person's public profile. */
export interface UserInfo {
  id: string;
  username: string;
  displayName?: string;
  /** On the service's own host. */
  avatar?: string;
  preferredLanguage?: string;
  isOnline: boolean;
  lastSeen?: Date;
  /** Already among the contacts of who asked. */
  isContact: boolean;
}

/** One person in a list that the user acts on. */
export interface Contact {
  /** Of the entry in the contact list; in all other lists the user's id. */
  id: string;
  userId?: string;
  /** The user's id, in every list. */
  odooId: string;
  username: string;
  displayName?: string;
  /** On the service's own host. */
  avatarUrl?: string;
  preferredLanguage?: string;
  isOnline: boolean;
  lastSeen?: Date;
  /** Only in the contact list. */
  addedAt?: Date;
  /** Only in search results. */
  isContact?: boolean;
}

/** By the name that is shown, as the screens' language sorts. */
export function inOrder(contacts: Contact[]): Contact[] {
  const { compare } = new Intl.Collator(i18next.language, { numeric: true });
  return contacts.toSorted((one, other) => compare(contactName(one), contactName(other)));
}

export function contactName({ displayName, username }: Contact): string {
  return displayName || username;
}

const UUID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i;

export function contactUserId({ id, userId, odooId }: Partial<Contact>): string | undefined {
  return userId || odooId || id;
}

/** Nothing where the service filled in an id for a name that nobody chose. */
export function visibleUsername(username?: string | null, userId?: string | null) {
  const name = trimmedText(username);
  const isId = name?.toLowerCase() === userId?.trim().toLowerCase();
  return !name || isId || UUID.test(name) ? undefined : name;
}

export function userHandle(
  person: Partial<Record<'username' | 'userId' | 'displayName', string | null>>,
): string {
  const username = visibleUsername(person.username, person.userId);
  return username ? `@${username}` : (person.displayName?.trim() ?? '');
}

/** The name in what somebody typed to find a person. */
export function soughtName(text: string): string {
  return text.trim().replace(/^@/, '');
}

/** Whether a text is part of one of the person's names. */
export function isCalled(person: Contact, text: string): boolean {
  return placeOfName(person, text) !== undefined;
}

/** Who has exactly this name comes first, and then those whose name begins so. */
export function byName(people: Contact[], text: string): Contact[] {
  const placeOf = (person: Contact) => placeOfName(person, text) ?? 2;
  return people.toSorted((one, other) => placeOf(one) - placeOf(other));
}

/** Nothing where the text is part of no name. */
function placeOfName({ username, displayName }: Contact, text: string): number | undefined {
  const wanted = foldForSearch(soughtName(text));
  const names = [username, displayName].map(foldForSearch);
  if (names.includes(wanted)) return 0;
  if (names.some((name) => name.startsWith(wanted))) return 1;
  return names.some((name) => name.includes(wanted)) ? 2 : undefined;
}
