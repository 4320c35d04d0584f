import { logger } from '../../core/log';
import { contactsService } from '../../people';
import { MessagesDatabase, type StoredConversation, unknownName, watchAccount } from '../../store';

/** The others come with the next list. */
const ASKED_AT_ONCE = 100;

/** Conversations about whose other person the service was asked. */
const asked = new Set<string>();

/**
 * The first message to somebody makes a conversation that doesn't know their name yet. Nobody has to
 * wait for this, and it never rejects.
 */
export async function refreshConversationUsername(
  conversationId: string,
  userId: string,
  knownAs?: string | null,
): Promise<void> {
  const isSameAccount = watchAccount();
  try {
    const contacts = await contactsService.getContacts();
    const username = contacts.find(({ odooId }) => odooId === userId)?.username;
    if (!username || username === knownAs || !isSameAccount()) return;
    logger.messaging.log('Actualizando username para conversación', conversationId, username);
    await MessagesDatabase.getInstance().updateConversationUsername(conversationId, username);
  } catch (error) {
    logger.messaging.error('Error actualizando username desde contactos:', error);
  }
}

/**
 * Whoever is neither a contact nor has written yet is known to the service only. Answers whether some
 * have a name now.
 */
export async function nameStrangers(listed: StoredConversation[]): Promise<boolean> {
  const unknown = unknownName();
  const nameless = listed
    .filter(({ id, username }) => username === unknown && !asked.has(id))
    .slice(0, ASKED_AT_ONCE);
  if (nameless.length === 0) return false;
  const isSameAccount = watchAccount();
  for (const { id } of nameless) asked.add(id);
  try {
    const people = await contactsService.getUsersInfoByIds(nameless.map((row) => row.user_id));
    for (const { id, username, displayName, avatar, preferredLanguage } of people) {
      const row = nameless.find(({ user_id }) => user_id === id);
      if (!row || !username || !isSameAccount()) continue;
      const info = { username, displayName, avatarUrl: avatar, preferredLanguage };
      await MessagesDatabase.getInstance().updateConversationUserInfo(row.id, info);
    }
    return people.length > 0 && isSameAccount();
  } catch (error) {
    // The next list asks again.
    for (const { id } of nameless) asked.delete(id);
    logger.messaging.warn('No se pudieron pedir los nombres que faltan:', error);
    return false;
  }
}
