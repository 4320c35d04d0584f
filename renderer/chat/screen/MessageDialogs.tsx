import { useTranslation } from 'react-i18next';
import type { MessageRow } from '../../../bridge';
import { showNotice } from '../../core/notices';
import { canDeleteForEveryone, type useAttachments, type useMessageActions } from '../actions';
import { DeleteOptionsModal, ForwardModal, MessageInfoModal, TranslateToModal } from '../modals';
import type { ChatModals } from './useChatModals';

interface MessageDialogsProps {
  modals: ChatModals;
  selectedMessages: MessageRow[];
  cancelSelection(): void;
  /** Whoever has left a group can take nothing back there. */
  reachesOthers: boolean;
  actions: ReturnType<typeof useMessageActions>;
  forward: ReturnType<typeof useAttachments>['handleForwardMessages'];
}

/** The dialogs about one message, or about the selected ones. */
export function MessageDialogs(props: MessageDialogsProps) {
  const { modals, selectedMessages, cancelSelection, reachesOthers, actions, forward } = props;
  const { t } = useTranslation();
  const deleted = modals.deleteMessage ? [modals.deleteMessage] : selectedMessages;
  return (
    <>
      <TranslateToModal
        visible={modals.traducirVisible}
        idiomaDeOrigen={modals.traducirMensaje?.detected_language}
        onClose={modals.cerrarTraducir}
        onElegir={actions.traducirA}
      />
      <ForwardModal
        visible={modals.forwardVisible}
        messageCount={modals.forwardMessageIds.length}
        onClose={modals.closeForward}
        onForward={async (recipientIds) => {
          if (await forward(recipientIds)) showNotice(t('chat.forwarded'), 'success');
        }}
      />
      <DeleteOptionsModal
        visible={modals.deleteVisible}
        messageCount={Math.max(1, deleted.length)}
        canDeleteForEveryone={reachesOthers && canDeleteForEveryone(deleted)}
        onClose={() => {
          modals.closeDelete();
          cancelSelection();
        }}
        onDeleteForMe={actions.handleDeleteForMe}
        onDeleteForEveryone={actions.handleDeleteForEveryone}
      />
      <MessageInfoModal
        visible={modals.infoVisible}
        message={modals.infoMessage}
        onClose={modals.closeInfo}
      />
    </>
  );
}
