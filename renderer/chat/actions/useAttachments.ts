import { useMessagesStore } from '../../conversations';
import { logger } from '../../core/log';
import type { ChatModals } from '../screen/useChatModals';
import type { AttachmentSource } from '../types';
import { attachFiles } from './attachFiles';
import { attachFromDialog } from './attachFromDialog';
import { forwardMessages } from './forwardMessages';
import type { ChatTarget } from './sendPickedFile';

interface AttachmentsNeeds {
  target: ChatTarget;
  modals: ChatModals;
  cancelSelection(): void;
}

/** Files into the conversation, and messages out of it to others. */
export function useAttachments({ target, modals, cancelSelection }: AttachmentsNeeds) {
  return {
    handleAttach: (source: AttachmentSource, replyToId: string | null) =>
      attachFromDialog(target, source, replyToId),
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
