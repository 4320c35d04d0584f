import { useEffect, useState } from 'react';
import { whileWanted } from '../core/answers';
import { currentAccountId } from '../core/session';
import { type Contact, contactUserId, visibleUsername } from './contact';
import { contactsService } from './contactsService';
import { ContactsStore } from './contactsStore';

interface Named {
  userId: string;
  username: string | null | undefined;
  /** By which they are shown. */
  name: string | null | undefined;
}

/**
 * Anybody may take the name and the picture of somebody's contact, but nobody their user name: it stands beside
 * the name of whoever is no contact. Nothing for who is one, or is shown by it already. As long as the contacts
 * are not known, nobody is a stranger.
 */
export function strangerHandle(
  { userId, username, name }: Named,
  contacts: readonly Contact[] | null,
): string | undefined {
  if (!contacts || contacts.some((contact) => contactUserId(contact) === userId)) return undefined;
  const shown = visibleUsername(username, userId);
  return shown && shown !== name?.trim() ? `@${shown}` : undefined;
}

/** Nobody is one until the contacts are known. */
export function isStranger(userId: string | null | undefined): boolean {
  const { areContactsKnown, isUserContact } = ContactsStore.getState();
  return areContactsKnown && userId !== currentAccountId() && !isUserContact(userId ?? '');
}

/** Null until they have been read. */
export function useKnownContacts(): readonly Contact[] | null {
  return ContactsStore(({ areContactsKnown, contacts }) => (areContactsKnown ? contacts : null));
}

/** For who is known by one name only, which may be any. Never rejects. */
export async function findStrangerHandle(
  userId: string,
  name: string | null,
): Promise<string | undefined> {
  if (!isStranger(userId)) return undefined;
  try {
    const { username } = await contactsService.getUserInfoById(userId);
    return strangerHandle({ userId, username, name }, []);
  } catch {
    // Logged where it happened.
    return undefined;
  }
}

export function useStrangerHandle(userId: string | null, name: string | null): string | undefined {
  // Not the contacts themselves: they change whenever one of them comes or goes.
  const isUnknown = ContactsStore(() => isStranger(userId));
  const [found, setFound] = useState<{ userId: string; handle?: string }>();
  useEffect(() => {
    if (!userId || !isUnknown) return;
    return whileWanted(findStrangerHandle(userId, name), (handle) => setFound({ userId, handle }));
  }, [userId, name, isUnknown]);
  return isUnknown && found?.userId === userId ? found?.handle : undefined;
}

/** The same for a list of people, with one request for all. Answers by id and shown name. */
export function useStrangerHandles(
  userIds: readonly (string | null | undefined)[],
): (userId: string | null | undefined, name: string) => string | undefined {
  const ids = [...new Set(userIds)].filter((id) => id != null);
  const strangers = ContactsStore(() => ids.filter(isStranger).join());
  const [usernames, setUsernames] = useState<ReadonlyMap<string, string>>(new Map());
  useEffect(() => {
    if (!strangers) return;
    return whileWanted(readUsernames(strangers.split(',')), setUsernames);
  }, [strangers]);
  return (userId, name) => {
    if (!userId || !isStranger(userId)) return undefined;
    return strangerHandle({ userId, username: usernames.get(userId), name }, []);
  };
}

/** None where the service doesn't tell them. */
async function readUsernames(userIds: string[]): Promise<ReadonlyMap<string, string>> {
  const people = await contactsService.getUsersInfoByIds(userIds).catch(() => []);
  return new Map(people.map(({ id, username }) => [id, username]));
}
