/*
 * Builds the store's send actions. Both text actions run through `sendText`, which hands `show` to
 * the messages service to be called once the message is stored, so the list doesn't wait for the
 * send to finish. Files take the same `show` into `createFileSending`. A text that fails answers
 * null instead of throwing.
 */
import type { MessageRow } from '../../../bridge';
import { logger } from '../../core/log';
import { watchAccount } from '../../store';
import { messagesService, type Target } from '../messages';
import { addToOpenConversation, withoutMessage } from './messageList';
import type { GetState, MessagesActions, SetState, TextToSend } from './messagesState';
import { tellSendFailure } from './sendFailure';
import { createFileSending } from './sendingFiles';

type SendActions = Pick<
  MessagesActions,
  'sendMessage' | 'sendGroupMessage' | 'sendFileMessage' | 'sendFiles'
>;

/** Shows what is being sent, from the first moment on. */
export function createSending(set: SetState, get: GetState): SendActions {
  /** In place of what the list may have of it from before. */
  const show = (row: MessageRow) => {
    // Without taking the old row out first, a file that was shown while uploading would meet its
    // own earlier row when it is shown again as sent or failed.
    set((state) =>
      addToOpenConversation({ ...state, messages: withoutMessage(state.messages, row.id) }, row),
    );
    void get().refreshConversation(row.conversation_id);
  };

  async function sendText(
    target: Target,
    [text, repliedToId, linkPreview, type = 'text', metadata]: TextToSend,
  ): Promise<MessageRow | null> {
    // Taken before the first await, so that it remembers who began the send.
    const isSameAccount = watchAccount();
    const message = { text, repliedToId, linkPreview, type, metadata, onStored: show };
    const isGroup = 'groupId' in target;
    try {
      return isGroup
        ? await messagesService.sendGroupMessage(target.groupId, message)
        : await messagesService.sendMessage(target.receiverId, message);
    } catch (error) {
      const what = isGroup ? 'mensaje de grupo' : 'mensaje';
      logger.messaging.error(`Error enviando ${what}:`, error);
      // Whoever signed in meanwhile gets neither the error nor the notice of another account's
      // message; the log entry is written either way.
      if (isSameAccount()) {
        set({ error: 'Error al enviar mensaje' });
        tellSendFailure(error, 'text');
      }
      return null;
    }
  }

  return {
    sendMessage: (receiverId, ...message) => sendText({ receiverId }, message),
    sendGroupMessage: (groupId, ...message) => sendText({ groupId }, message),
    ...createFileSending(set, get, show),
  };
}
