import { useCallback, useEffect, useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { useMessagesStore, useShownMessages } from '../../conversations';
import { logger } from '../../core/log';
import { useWasLeft } from '../../people';
import {
  hasFileMessages,
  hasTextMessages,
  sendVoiceNote,
  useAttachments,
  useMessageActions,
} from '../actions';
import { ConversationItemBody } from '../bodies';
import { RepliedMessagePreview, SelectionBar } from '../header';
import { type ConversationAdapter, useChatAdapter } from '../items';
import { ImageGroupGrid } from '../media';
import type { ConversationItem } from '../types';
import { ChatView } from '../view';
import { ConversationBar } from './ConversationBar';
import { MessageDialogs } from './MessageDialogs';
import { type ChatModals, useChatModals } from './useChatModals';
import { useConversationOpening } from './useConversationOpening';
import { useMarkReadOnFocus } from './useMarkReadOnFocus';
import { useMessageSelection } from './useMessageSelection';
import { type ShownConversation, useShownConversation } from './useShownConversation';
import './ChatScreen.css';

/** A conversation with one other person or with a group. */
export function ChatScreen() {
  const { t } = useTranslation();
  const conversation = useShownConversation();
  const { conversationId, userId, isGroup, contact, myId } = conversation;
  const { markConversationAsRead, loadMoreMessages, keepMessagesFrom } =
    useMessagesStore.getState();
  const messages = useShownMessages();
  const hasMore = useMessagesStore((state) => state.hasMoreMessages);
  const loadingMore = useMessagesStore((state) => state.isLoadingMore);
  const isOpening = useMessagesStore((state) => state.isLoading);
  useConversationOpening({ ...conversation, isOnline: contact?.isOnline ?? false });
  useMarkReadOnFocus(conversationId, markConversationAsRead);
  useMessageListeners();
  const wasLeft = useWasLeft(isGroup ? conversationId : undefined);

  const receiver = isGroup ? conversationId : userId;
  const adapter = useChatAdapter(conversationId, isGroup, myId, receiver, wasLeft);
  const modals = useChatModals();
  const { selection, selectedMessages, cancelSelection } = useMessageSelection(messages);
  const target = { id: receiver, isGroup, senderId: myId };
  const attachments = useAttachments({ target, modals, cancelSelection });
  const actions = useMessageActions({ modals, selectedMessages, cancelSelection });

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: Escape does what the bar's first button does.
    <div
      className="chat-screen"
      // Takes the focus of a press between its parts, so that Escape still arrives here.
      tabIndex={-1}
      onKeyDown={({ key }) => {
        if (key === 'Escape' && selection.active) cancelSelection();
      }}
    >
      <ConversationBar conversation={conversation} canCall={!wasLeft} />
      <ChatView
        key={conversationId}
        adapter={adapter}
        draftOf={conversationId}
        {...useDrawing(conversation, adapter, modals)}
        onPickAttachment={attachments.handleAttach}
        onDropFiles={attachments.handleAttachFiles}
        onSendVoice={(note) => sendVoiceNote(target, note)}
        onLoadMore={() => loadMoreMessages(conversationId)}
        hasMore={hasMore}
        loadingMore={loadingMore}
        isOpening={isOpening}
        onKeepFrom={keepMessagesFrom}
        groupImages
        closed={wasLeft ? t('groupDetails.notMember') : undefined}
        selection={selection}
        selectionBar={
          <SelectionBar
            selectedCount={selectedMessages.length}
            canCopy={hasTextMessages(selectedMessages)}
            canDownload={hasFileMessages(selectedMessages)}
            onCancel={cancelSelection}
            onDelete={actions.handleSelectionDelete}
            onCopy={actions.handleSelectionCopy}
            onForward={actions.handleSelectionForward}
            onDownload={actions.handleSelectionDownload}
          />
        }
      />
      <MessageDialogs
        {...{ modals, selectedMessages, cancelSelection, actions }}
        reachesOthers={!wasLeft}
        forward={attachments.handleForwardMessages}
      />
    </div>
  );
}

function useMessageListeners(): void {
  useEffect(() => {
    logger.messaging.log('💬 [ChatScreen] Configurando socket listeners');
    return useMessagesStore.getState().setupSocketListeners();
  }, []);
}

/** How messages are drawn, and what their menus open: the same as long as nothing of it changes. */
function useDrawing(
  { username, contact }: ShownConversation,
  { getById }: ConversationAdapter,
  modals: ChatModals,
) {
  const contactName = contact?.displayName || contact?.username || username;
  const { openForward, openInfo, openDelete, abrirTraducir } = modals;
  const menu = useMemo(
    () => ({
      onForward: ({ id }: ConversationItem) => openForward([id]),
      onInfo: ({ raw }: ConversationItem) => openInfo(raw),
      onDelete: ({ raw }: ConversationItem) => openDelete(raw),
    }),
    [openForward, openInfo, openDelete],
  );
  const onTranslate = useCallback(
    ({ raw }: ConversationItem) => abrirTraducir(raw),
    [abrirTraducir],
  );
  const renderBody = useCallback(
    (item: ConversationItem) => (
      <ConversationItemBody
        item={item}
        onUpdateMessage={useMessagesStore.getState().updateMessage}
      />
    ),
    [],
  );
  const renderReplyPreview = useCallback(
    ({ repliedToId, isMine }: ConversationItem, onJump?: () => void) =>
      repliedToId && (
        <RepliedMessagePreview
          repliedToId={repliedToId}
          loaded={getById(repliedToId)}
          contactName={contactName}
          onJump={onJump}
          isMine={isMine}
        />
      ),
    [getById, contactName],
  );
  const renderImageGroup = useCallback(
    (items: ConversationItem[]) => <ImageGroupGrid items={items} {...menu} />,
    [menu],
  );
  return { ...menu, onTranslate, renderBody, renderReplyPreview, renderImageGroup };
}
