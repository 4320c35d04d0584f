import { useMessagesStore } from '../../conversations';
import { logger } from '../../core/log';
import type { ChatModals } from '../screen/useChatModals';
import type { AttachmentSource } from '../types';
import { attachFiles } from './attachFiles';
import { chooseFiles, sendChosenFiles } from './attachFromDialog';
import { forwardMessages } from './forwardMessages';
import type { ChatTarget } from './sendingFiles';

interface AttachmentsNeeds {
  target: ChatTarget;
  modals: ChatModals;
  cancelSelection(): void;
}

/** Files into the conversation, and messages out of it to others. */
export function useAttachments({ target, modals, cancelSelection }: AttachmentsNeeds) {
  return {
    /** Answers, as soon as the person has chosen, whether anything will be sent. */
    async handleAttach(source: AttachmentSource, replyToId: string | null): Promise<boolean> {
      const paths = await chooseFiles(source);
      void sendChosenFiles(target, paths, replyToId);
      return paths.length > 0;
    },
    handleAttachFiles: (files: File[], replyToId: string | null) =>
      attachFiles(target, files, replyToId),

    /** Answers whether everything went. */
    async handleForwardMessages(recipientIds: string[]): Promise<boolean> {
      const { forwardMessageIds: ids, closeForward } = modals;
      closeForward();
      cancelSelection();
      const { messages } = useMessagesStore.getState();
      try {
        return await forwardMessages(ids, recipientIds, messages);
      } catch (error) {
        logger.messaging.error('[ChatScreen] Error reenviando mensajes:', error);
        return false;
      }
    },
  };
}
