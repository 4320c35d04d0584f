import { contactsService } from '../../people';

/** Of somebody among the contacts. Rejects when these can't be had. */
export async function senderPreferredLanguage(
  senderId: string | null | undefined,
): Promise<string | undefined> {
  if (!senderId) return undefined;
  const contacts = await contactsService.getContacts();
  return contacts.find(({ odooId, userId }) => [odooId, userId].includes(senderId))
    ?.preferredLanguage;
}
