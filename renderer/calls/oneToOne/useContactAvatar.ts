import { ContactsStore } from '../../people';

/** The picture of somebody who is among the contacts. */
export function useContactAvatar(
  userId: string | null,
  username: string | null,
): string | undefined {
  const contacts = ContactsStore((state) => state.contacts);
  // Somebody else may have taken a name that a contact gave up.
  return contacts.find((contact) =>
    userId ? contact.odooId === userId : contact.username === username,
  )?.avatarUrl;
}
