import { currentUserHelper, linkPreviewService } from './messages';
import { useMessagesStore } from './messagesStore';
import { syncService } from './sync';

/** Nothing that the person who leaves wrote or read reaches the next one. */
export function forgetConversations(): void {
  useMessagesStore.getState().olvidarLaInicializacion();
  currentUserHelper.reset();
  syncService.olvidarLaSesion();
  useMessagesStore.setState({
    conversations: [],
    currentConversation: null,
    messages: [],
    uploads: [],
    error: null,
    hasMoreMessages: true,
  });
  linkPreviewService.clearCache();
}
