import { logger } from '../../core/log';
import { contactsService } from '../../people';
import { MessagesDatabase, type StoredConversation, watchAccount } from '../../store';

/** The others come with the next list. */
const ASKED_AT_ONCE = 100;

/**
 * Conversations about whose other person the service was asked, with the name that they have since. One that
 * was deleted and begun anew has none again.
 */
const asked = new Map<string, string>();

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
 * How those call themselves who are no contacts only the service knows: their messages bring the name of an
 * account at most. Answers whether some have another name now.
 */
export async function nameStrangers(strangers: StoredConversation[]): Promise<boolean> {
  const nameless = strangers
    .filter(({ id, username, display_name }) => !display_name && asked.get(id) !== username)
    .slice(0, ASKED_AT_ONCE);
  if (nameless.length === 0) return false;
  const isSameAccount = watchAccount();
  for (const { id, username } of nameless) asked.set(id, username);
  try {
    const people = await contactsService.getUsersInfoByIds(nameless.map((row) => row.user_id));
    let areNamed = false;
    for (const { id, username, displayName, avatar, preferredLanguage } of people) {
      const row = nameless.find(({ user_id }) => user_id === id);
      if (!row || !username || !isSameAccount()) continue;
      if (!displayName && username === row.username) continue;
      areNamed = true;
      asked.set(row.id, username);
      const info = { username, displayName, avatarUrl: avatar, preferredLanguage };
      await MessagesDatabase.getInstance().updateConversationUserInfo(row.id, info);
    }
    return areNamed && isSameAccount();
  } catch (error) {
    // The next list asks again.
    for (const { id } of nameless) asked.delete(id);
    logger.messaging.warn('No se pudieron pedir los nombres que faltan:', error);
    return false;
  }
}
