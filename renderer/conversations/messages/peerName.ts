import { logger } from '../../core/log';
import { contactsService, untilContactsKnown } from '../../people';
import { MessagesDatabase, type StoredConversation, watchAccount } from '../../store';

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
    const contacts = await untilContactsKnown();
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
 * account at most. Tells of those who have another name now, or null when that can't be known yet.
 */
export async function nameStrangers(
  strangers: StoredConversation[],
  onNamed: (named: StoredConversation[] | null) => void,
): Promise<void> {
  const isSameAccount = watchAccount();
  const nameless = strangers.filter(
    ({ id, username, display_name }) => !display_name && asked.get(id) !== username,
  );
  for (let start = 0; start < nameless.length && isSameAccount(); start += ASKED_AT_ONCE) {
    const some = nameless.slice(start, start + ASKED_AT_ONCE);
    for (const { id, username } of some) asked.set(id, username);
    try {
      const named = await nameSome(some, isSameAccount);
      if (named.length > 0 && isSameAccount()) onNamed(named);
    } catch (error) {
      // The next list asks again.
      for (const { id } of some) asked.delete(id);
      logger.messaging.warn('No se pudieron pedir los nombres que faltan:', error);
      onNamed(null);
      return;
    }
  }
}

async function nameSome(
  rows: StoredConversation[],
  isSameAccount: () => boolean,
): Promise<StoredConversation[]> {
  const named: StoredConversation[] = [];
  const people = await contactsService.getUsersInfoByIds(rows.map((row) => row.user_id));
  for (const { id, username, displayName, avatar, preferredLanguage } of people) {
    const row = rows.find(({ user_id }) => user_id === id);
    if (!row || !username || !isSameAccount()) continue;
    if (!displayName && username === row.username) continue;
    asked.set(row.id, username);
    const info = { username, displayName, avatarUrl: avatar, preferredLanguage };
    await MessagesDatabase.getInstance().updateConversationUserInfo(row.id, info);
    named.push({
      ...row,
      username,
      display_name: displayName,
      avatar_url: avatar ?? row.avatar_url,
      preferred_language: preferredLanguage ?? row.preferred_language,
    });
  }
  return named;
}
