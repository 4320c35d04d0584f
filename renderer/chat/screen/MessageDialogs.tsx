import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import type { MessageRow } from '../../../bridge';
import { showNotice } from '../../core/notices';
import { groupsService } from '../../people';
import { canDeleteForEveryone, type useAttachments, type useMessageActions } from '../actions';
import { DeleteOptionsModal, ForwardModal, MessageInfoModal, TranslateToModal } from '../modals';
import type { ChatModals } from './useChatModals';

interface MessageDialogsProps {
  modals: ChatModals;
  selectedMessages: MessageRow[];
  cancelSelection(): void;
  actions: ReturnType<typeof useMessageActions>;
  forward: ReturnType<typeof useAttachments>['handleForwardMessages'];
}

/** The dialogs about one message, or about the selected ones. */
export function MessageDialogs(props: MessageDialogsProps) {
  const { modals, selectedMessages, cancelSelection, actions, forward } = props;
  const { t } = useTranslation();
  const deleted = modals.deleteMessage ? [modals.deleteMessage] : selectedMessages;
  const reachesOthers = !useWasLeft(modals.deleteVisible && deleted[0]?.group_id);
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

/** Whoever has left a group can take nothing back there. */
function useWasLeft(groupId: string | false | null | undefined): boolean {
  const [leftId, setLeftId] = useState<string>();
  useEffect(() => {
    if (!groupId) return;
    void groupsService.wasLeft(groupId).then((wasLeft) => setLeftId(wasLeft ? groupId : undefined));
  }, [groupId]);
  return leftId !== undefined && leftId === groupId;
}
