import { contactsService } from '../../people';

/** Of somebody among the contacts, as far as these are known: no message waits for them. */
export function senderPreferredLanguage(senderId: string | null | undefined): string | undefined {
  if (!senderId) return undefined;
  const contacts = contactsService.knownContacts();
  return contacts.find(({ odooId, userId }) => [odooId, userId].includes(senderId))
    ?.preferredLanguage;
}
