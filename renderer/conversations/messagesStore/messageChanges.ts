/*
 * Applies later changes to messages: edits, translations, deletions and failed sending. Actions
 * that change a message ask the service or the database first and touch the shown list only after
 * that succeeded, so a failure leaves the screen as it was. The shown list holds just the loaded
 * part of the open conversation; the conversation list is brought up to date separately, through
 * other actions reached by `get()`.
 */
import { logger } from '../../core/log';
import { messagingSocketService } from '../../core/sockets';
import { getAutoTranslate } from '../../core/storage';
import { MessagesDatabase, watchAccount } from '../../store';
import { correctedText, messagesService } from '../messages';
import { withdrawFromNotice } from './handlers/notices';
import { showTranslation } from './handlers/openMessages';
import { changeMessage, changeMessages, withoutMessage } from './messageList';
import type { GetState, MessagesActions, SetState } from './messagesState';

type ChangeActions = Pick<
  MessagesActions,
  | 'editMessage'
  | 'updateMessage'
  | 'storeTranslation'
  | 'translateNews'
  | 'withdrawFromNotices'
  | 'deleteMessageForMe'
  | 'deleteMessageForEveryone'
  | 'marcarColgadosComoFallidos'
>;

/** What happens to a message after it was sent. */
export function createMessageChanges(set: SetState, get: GetState): ChangeActions {
  // Takes it only from the shown list, so whoever calls this has the deletion done beforehand.
  const remove = (id: string) =>
    set(({ messages }) => ({ messages: withoutMessage(messages, id) }));

  return {
    async editMessage(id, text) {
      try {
        const isEdited = await messagesService.editMessage(id, text);
        if (!isEdited) return false;
        const stored = await messagesService.getMessage(id);
        // Time and link preview come from the stored row. When that is gone, the present time
        // stands in, and the shown preview stays because its key is left out of the changes.
        const changes = {
          ...correctedText(text),
          edited_at: stored?.edited_at ?? Date.now(),
          ...(stored && { link_preview: stored.link_preview }),
        };
        set(({ messages }) => ({ messages: changeMessage(messages, id, changes) }));
        // Not waited for: the caller learns of the edit before the list entry is refreshed.
        void get().refreshConversationOf(id);
        return true;
      } catch (error) {
        logger.messaging.error('Error editando mensaje:', error);
        return false;
      }
    },

    async storeTranslation(message, translation) {
      try {
        const database = MessagesDatabase.getInstance();
        const changes = await database.storeTranslation(message, translation);
        if (!changes) return;
        set(({ messages }) => ({ messages: changeMessage(messages, message.id, changes) }));
      } catch (error) {
        logger.messaging.error('Error guardando la traducción:', error);
      }
    },

    async translateNews(ids) {
      if (!getAutoTranslate()) return;
      const isSameAccount = watchAccount();
      for (const id of ids) {
        // A message that can't be read counts as missing and is skipped, so that the others still
        // get their turn.
        const message = await messagesService.getMessage(id).catch(() => null);
        if (!isSameAccount()) return;
        if (message) void showTranslation(set, message);
      }
    },

    async withdrawFromNotices(ids) {
      const isSameAccount = watchAccount();
      for (const id of ids) {
        // Asked before each one, as the account may have changed while the one before was being
        // withdrawn.
        if (!isSameAccount()) return;
        await withdrawFromNotice(get, id).catch(() => {});
      }
    },

    async updateMessage(id, changes) {
      try {
        await MessagesDatabase.getInstance().updateMessage(id, changes);
        set(({ messages }) => ({ messages: changeMessage(messages, id, changes) }));
      } catch (error) {
        logger.messaging.error('Error actualizando mensaje:', error);
      }
    },

    async deleteMessageForMe(id) {
      try {
        await messagesService.deleteMessageForMe(id);
        remove(id);
        await get().refreshConversationOf(id);
        return true;
      } catch (error) {
        logger.messaging.error('Error borrando mensaje:', error);
        set({ error: 'Error al borrar mensaje' });
        return false;
      }
    },

    async deleteMessageForEveryone(id) {
      try {
        const result = await messagesService.deleteMessageForEveryone(id);
        if (result.success) {
          remove(id);
          await get().refreshConversationOf(id);
        }
        // A refusal goes to the caller as it came, and the message stays in sight.
        return result;
      } catch (error) {
        logger.messaging.error('Error borrando mensaje para todos:', error);
        return { success: false, error: 'Error al borrar mensaje' };
      }
    },

    async marcarColgadosComoFallidos() {
      try {
        // Covers all conversations, so a file waiting in a chat that isn't open is among them.
        const uploading = get().uploads.map(({ messageId }) => messageId);
        const failed = await MessagesDatabase.getInstance().markOldPendingAsFailed(
          uploading,
          messagingSocketService.connectedMs(),
        );
        if (failed.length === 0) return;
        // Whole rows serve as changes: columns that are equal count as no change, and rows of
        // conversations that aren't open match nothing in the shown list.
        const changes = new Map(failed.map((message) => [message.id, message]));
        set(({ messages }) => ({ messages: changeMessages(messages, changes) }));
        // The failed ones may belong to several conversations, so the list is loaded instead of
        // refreshing one entry.
        void get().loadConversations();
      } catch (error) {
        logger.messaging.error('Error marcando mensajes colgados como fallidos:', error);
      }
    },
  };
}
