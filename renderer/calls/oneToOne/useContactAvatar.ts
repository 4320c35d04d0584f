import { ContactsStore } from '../../people';

/** The picture of somebody who is among the contacts. */
export function useContactAvatar(
  userId: string | null,
  username: string | null,
): string | undefined {
  const contacts = ContactsStore((state) => state.contacts);
  const isMeant = (contact: { odooId: string; username: string }) =>
    (userId !== null && contact.odooId === userId) ||
    (username !== null && contact.username === username);
  return contacts.find(isMeant)?.avatarUrl;
}
