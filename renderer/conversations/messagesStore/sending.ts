import type { MessageRow } from '../../../bridge';
import { logger } from '../../core/log';
import { messagesService } from '../messages';
import { addToOpenConversation, changeMessage, withoutMessage } from './messageList';
import type { FileToSend, GetState, MessagesActions, SetState, TextToSend } from './messagesState';
import { tellSendFailure } from './sendFailure';
import {
  createUploadBubble,
  preparationProgress,
  type Target,
  uploadProgress,
} from './uploadBubbles';

type SendActions = Pick<
  MessagesActions,
  | 'sendMessage'
  | 'sendGroupMessage'
  | 'sendFileMessage'
  | 'sendGroupFileMessage'
  | 'pintarBurbujaDePreparacion'
  | 'avanzarLaPreparacion'
  | 'soltarBurbujaDePreparacion'
>;

/** Shows what is being sent in the open conversation, from the first moment on. */
export function createSending(set: SetState, get: GetState): SendActions {
  const showProgress = (bubbleId: string, percent: number) =>
    set(({ messages }) => ({
      messages: changeMessage(messages, bubbleId, { file_download_progress: percent }),
    }));
  const drop = (bubbleId: string) =>
    set(({ messages }) => ({ messages: withoutMessage(messages, bubbleId) }));

  async function sendText(
    target: Target,
    [text, repliedToId, linkPreview, type = 'text', metadata]: TextToSend,
  ): Promise<MessageRow | null> {
    const message = { text, repliedToId, linkPreview, type, metadata };
    const isGroup = 'groupId' in target;
    try {
      const row = isGroup
        ? await messagesService.sendGroupMessage(target.groupId, message)
        : await messagesService.sendMessage(target.receiverId, message);
      set((state) => addToOpenConversation(state, row));
      void get().refreshConversation(row.conversation_id);
      return row;
    } catch (error) {
      const what = isGroup ? 'mensaje de grupo' : 'mensaje';
      logger.messaging.error(`Error enviando ${what}:`, error);
      set({ error: 'Error al enviar mensaje' });
      tellSendFailure(error);
      return null;
    }
  }

  async function sendFile(
    target: Target,
    [file, caption, repliedToId, onProgress, preparationBubbleId]: FileToSend,
  ): Promise<MessageRow | null> {
    const bubble = createUploadBubble(target, file, caption);
    const bubbleId = preparationBubbleId ?? bubble.id;
    if (!preparationBubbleId) set((state) => addToOpenConversation(state, bubble));
    const message: Parameters<typeof messagesService.sendFileMessage>[1] = {
      file,
      caption,
      repliedToId,
      onProgress(progress) {
        showProgress(bubbleId, uploadProgress(progress.percentage, Boolean(preparationBubbleId)));
        onProgress?.(progress);
      },
    };
    try {
      const row =
        'groupId' in target
          ? await messagesService.sendGroupFileMessage(target.groupId, message)
          : await messagesService.sendFileMessage(target.receiverId, message);
      set((state) => {
        const messages = withoutMessage(state.messages, bubbleId);
        return addToOpenConversation({ ...state, messages }, row);
      });
      void get().refreshConversation(row.conversation_id);
      return row;
    } catch (error) {
      logger.messaging.error('Error enviando archivo:', error);
      drop(bubbleId);
      set({ error: 'Error al enviar archivo' });
      return null;
    }
  }

  return {
    sendMessage: (receiverId, ...message) => sendText({ receiverId }, message),
    sendGroupMessage: (groupId, ...message) => sendText({ groupId }, message),
    sendFileMessage: (receiverId, ...message) => sendFile({ receiverId }, message),
    sendGroupFileMessage: (groupId, ...message) => sendFile({ groupId }, message),

    pintarBurbujaDePreparacion(target, file) {
      const bubble = createUploadBubble(target, file);
      if (get().currentConversation?.id !== bubble.conversation_id) return null;
      set((state) => addToOpenConversation(state, bubble));
      return bubble.id;
    },
    avanzarLaPreparacion: (bubbleId, percent) =>
      showProgress(bubbleId, preparationProgress(percent)),
    soltarBurbujaDePreparacion: drop,
  };
}
