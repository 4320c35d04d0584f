import type { MessageRow } from '../../../bridge';
import { logger } from '../../core/log';
import { watchAccount } from '../../store';
import { messagesService } from '../messages';
import { addToOpenConversation, withoutMessage } from './messageList';
import type { FileToSend, GetState, MessagesActions, SetState, TextToSend } from './messagesState';
import { tellSendFailure } from './sendFailure';
import {
  createUpload,
  preparationProgress,
  type RunningUpload,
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

/** Shows what is being sent, from the first moment on. */
export function createSending(set: SetState, get: GetState): SendActions {
  const add = (upload: RunningUpload) => set(({ uploads }) => ({ uploads: [...uploads, upload] }));
  const change = (bubbleId: string, news: (upload: RunningUpload) => RunningUpload) =>
    set(({ uploads }) => ({
      uploads: uploads.map((upload) => (upload.bubble.id === bubbleId ? news(upload) : upload)),
    }));
  const showProgress = (bubbleId: string, percent: number) =>
    change(bubbleId, (upload) => ({
      ...upload,
      bubble: { ...upload.bubble, file_download_progress: percent },
    }));
  const drop = (bubbleId: string) =>
    set(({ uploads }) => ({ uploads: uploads.filter(({ bubble }) => bubble.id !== bubbleId) }));
  /** In place of what the list may have of it from before. */
  const show = (row: MessageRow) => {
    set((state) =>
      addToOpenConversation({ ...state, messages: withoutMessage(state.messages, row.id) }, row),
    );
    void get().refreshConversation(row.conversation_id);
  };

  const hide = ({ id, conversation_id }: MessageRow) => {
    set(({ messages }) => ({ messages: withoutMessage(messages, id) }));
    void get().refreshConversation(conversation_id);
  };

  async function sendText(
    target: Target,
    [text, repliedToId, linkPreview, type = 'text', metadata]: TextToSend,
  ): Promise<MessageRow | null> {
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
      if (isSameAccount()) {
        set({ error: 'Error al enviar mensaje' });
        tellSendFailure(error, 'text');
      }
      return null;
    }
  }

  async function sendFile(
    target: Target,
    [file, caption, repliedToId, onProgress, preparationBubbleId]: FileToSend,
  ): Promise<MessageRow | null> {
    const isSameAccount = watchAccount();
    const upload = createUpload(target, file, caption);
    const bubbleId = preparationBubbleId ?? upload.bubble.id;
    if (!preparationBubbleId) add(upload);
    let early: MessageRow | undefined;
    const message: Parameters<typeof messagesService.sendFileMessage>[1] = {
      file,
      caption,
      repliedToId,
      onProgress(progress) {
        showProgress(bubbleId, uploadProgress(progress.percentage, Boolean(preparationBubbleId)));
        onProgress?.(progress);
      },
      onStored(row) {
        early = row;
        change(bubbleId, ({ bubble }) => ({ bubble, messageId: row.id }));
      },
    };
    try {
      const row =
        'groupId' in target
          ? await messagesService.sendGroupFileMessage(target.groupId, message)
          : await messagesService.sendFileMessage(target.receiverId, message);
      drop(bubbleId);
      show(row);
      return row;
    } catch (error) {
      logger.messaging.error('Error enviando archivo:', error);
      drop(bubbleId);
      if (isSameAccount()) {
        if (early) hide(early);
        set({ error: 'Error al enviar archivo' });
        tellSendFailure(error, 'file');
      }
      return null;
    }
  }

  return {
    sendMessage: (receiverId, ...message) => sendText({ receiverId }, message),
    sendGroupMessage: (groupId, ...message) => sendText({ groupId }, message),
    sendFileMessage: (receiverId, ...message) => sendFile({ receiverId }, message),
    sendGroupFileMessage: (groupId, ...message) => sendFile({ groupId }, message),

    pintarBurbujaDePreparacion(target, file) {
      const upload = createUpload(target, file);
      if (!get().currentConversation) return null;
      add(upload);
      return upload.bubble.id;
    },
    avanzarLaPreparacion: (bubbleId, percent) =>
      showProgress(bubbleId, preparationProgress(percent)),
    soltarBurbujaDePreparacion: drop,
  };
}
