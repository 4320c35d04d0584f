import type { MessageRow } from '../../../bridge';
import { currentAccountId } from '../../core/session';
import { ContactsStore, contactsService } from '../../people';
import { GroupsDB, MessagesDatabase } from '../../store';
import { getAutoTranslateTarget } from './targetLanguage';

type Written = Pick<MessageRow, 'sender_id' | 'conversation_id' | 'group_id'>;

/** What the service said of people who are not known here, or is about to say. */
const asked = new Map<string, Promise<string | undefined>>();

/** The language that the writer of a message prefers, as far as this computer knows it. */
export async function knownSenderLanguage(written: Written): Promise<string | undefined> {
  const { sender_id: id, conversation_id, group_id } = written;
  if (id === currentAccountId()) return getAutoTranslateTarget() ?? undefined;
  const { contacts } = ContactsStore.getState();
  const contact = contacts.find(({ odooId, userId }) => [odooId, userId].includes(id));
  if (contact?.preferredLanguage) return contact.preferredLanguage;
  const kept = group_id
    ? await GroupsDB.getInstance().getCachedMember(group_id, id)
    : await MessagesDatabase.getInstance().getConversation(conversation_id);
  return kept?.preferred_language || undefined;
}

/** Asks the service for who isn't known here, so no message may wait for it. Never rejects. */
export async function senderPreferredLanguage(written: Written): Promise<string | undefined> {
  const known = await knownSenderLanguage(written).catch(() => undefined);
  return known ?? ask(written.sender_id);
}

/** They may have chosen another one. */
export function forgetSenderLanguage(userId: string): void {
  asked.delete(userId);
}

function ask(userId: string): Promise<string | undefined> {
  const answer =
    asked.get(userId) ??
    contactsService.getUserInfoById(userId).then(
      ({ preferredLanguage }) => preferredLanguage,
      () => {
        asked.delete(userId);
        return undefined;
      },
    );
  asked.set(userId, answer);
  return answer;
}
