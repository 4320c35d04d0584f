import type { TFunction } from 'i18next';
import { useTranslation } from 'react-i18next';
import type { MessageRow } from '../../../bridge';
import { senderPreferredLanguage, useMessagesStore } from '../../conversations';
import { copyToClipboard } from '../../core/copyToClipboard';
import { logger } from '../../core/log';
import { nonEmptyText } from '../../core/net';
import { showErrorNotice } from '../../core/notices';
import { watchAccount } from '../../store';
import { parseMessageMetadata, saveWithDialog } from '../helpers';
import { focusComposer } from '../helpers/textField';
import { translateTextMessage } from '../items';
import { translationRefusalText } from '../modals';
import type { ChatModals } from '../screen/useChatModals';
import { fetchFileOf } from './fetchFileOf';
import { isFileMessage } from './selectedMessages';

interface MessageActionsNeeds {
  modals: ChatModals;
  selectedMessages: MessageRow[];
  cancelSelection(): void;
}

/** What the dialogs and the selection bar do with messages. */
export function useMessageActions(needs: MessageActionsNeeds) {
  const { modals, selectedMessages, cancelSelection } = needs;
  const { t } = useTranslation();

  /** Each in turn; `remove` answers whether it worked. */
  const deleteMessages = async (remove: (id: string) => Promise<boolean>) => {
    const { deleteMessage } = modals;
    const ids = (deleteMessage ? [deleteMessage] : selectedMessages).map(({ id }) => id);
    modals.closeDelete();
    cancelSelection();
    if (ids.length === 0) return;
    logger.messaging.log('[ChatScreen] Deleting messages:', ids);
    const isSameAccount = watchAccount();
    let hasFailed = false;
    for (const id of ids) {
      if (!(await remove(id))) hasFailed = true;
      // The next person may have the same messages.
      if (!isSameAccount()) return;
    }
    if (hasFailed) showErrorNotice(t('chat.errors.deleteFailed'));
    // The menu that led here went with its message.
    if (document.activeElement === document.body) focusComposer();
  };

  return {
    async traducirA(language: string) {
      const { traducirMensaje: row } = modals;
      if (!row) return;
      try {
        const result = await translateTextMessage(
          row,
          language,
          await senderPreferredLanguage(row),
        );
        if (!result.ok) {
          showErrorNotice(translationRefusalText(result, t));
          return;
        }
        const translation = { text: result.texto, language };
        await useMessagesStore.getState().storeTranslation(row, translation);
      } catch (error) {
        logger.messaging.error('[ChatScreen] Error traduciendo:', error);
        showErrorNotice(t('chat.translateFailed'));
      }
    },

    handleDeleteForMe: () =>
      deleteMessages(async (id) => {
        const isDone = await useMessagesStore.getState().deleteMessageForMe(id);
        if (!isDone) logger.messaging.error('[ChatScreen] No se pudo borrar para mí:', id);
        return isDone;
      }),

    handleDeleteForEveryone: () =>
      deleteMessages(async (id) => {
        const answer = await useMessagesStore.getState().deleteMessageForEveryone(id);
        if (!answer.success) {
          logger.messaging.error('[ChatScreen] Error deleting for everyone:', id, answer.error);
        }
        return answer.success;
      }),

    handleSelectionDelete() {
      const { length } = selectedMessages;
      if (length === 0) return;
      logger.messaging.log('[ChatScreen] Opening delete modal for selected messages:', length);
      modals.openDelete();
    },

    async handleSelectionCopy() {
      const selected = selectedMessages;
      const texts = selected.map(({ text }) => text).filter((text) => text?.trim());
      cancelSelection();
      if (texts.length === 0) return;
      await copyToClipboard(texts.join('\n\n'));
      logger.messaging.log('[ChatScreen] Copied text from', selected.length, 'messages');
    },

    handleSelectionForward() {
      const ids = selectedMessages.map(({ id }) => id);
      if (ids.length > 0) modals.openForward(ids);
    },

    async handleSelectionDownload() {
      const files = selectedMessages.filter(isFileMessage);
      cancelSelection();
      if (!(await saveAll(files, t))) showErrorNotice(t('chat.saveFailed'));
    },
  };
}

/** False when files are missing. A closed dialog ends it; other failures have been told already. */
async function saveAll(files: MessageRow[], t: TFunction): Promise<boolean> {
  const isSameAccount = watchAccount();
  let isComplete = true;
  for (const message of files) {
    const name = nonEmptyText(parseMessageMetadata(message.metadata)?.filename) ?? message.id;
    const path = await fetchFileOf(message, name);
    if (!isSameAccount()) return true;
    const result = path
      ? await saveWithDialog(path, name, 'ChatScreen', t('chat.saveFailed'))
      : 'no-esta';
    if (result === 'cancelado') return true;
    if (result === 'no-esta' || result === 'sin-dialogo') isComplete = false;
  }
  return isComplete;
}
