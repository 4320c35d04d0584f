import { logger } from '../../core/log';
import { contactsService } from '../../people';
import { MessagesDatabase } from '../../store';

/**
 * The first message to somebody makes a conversation that doesn't know their name yet. Nobody has to
 * wait for this, and it never rejects.
 */
export async function refreshConversationUsername(
  conversationId: string,
  userId: string,
  knownAs?: string | null,
): Promise<void> {
  try {
    const contacts = await contactsService.getContacts();
    const username = contacts.find(({ odooId }) => odooId === userId)?.username;
    if (!username || username === knownAs) return;
    logger.messaging.log('Actualizando username para conversación', conversationId, username);
    await MessagesDatabase.getInstance().updateConversationUsername(conversationId, username);
  } catch (error) {
    logger.messaging.error('Error actualizando username desde contactos:', error);
  }
}
