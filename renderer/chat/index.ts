export { ConversationCalls, type ConversationCallsProps } from './ConversationCalls';
export { forgetChat } from './forgetChat';
export { RepliedMessagePreview } from './header';
export {
  activeTypers,
  attachmentExpiry,
  attachmentKindIcon,
  formatBytes,
  getFileOpener,
  parseMeetingTyping,
  saveWithDialog,
  type Typer,
} from './helpers';
export {
  CHAT_CAPABILITIES,
  chatItemStatus,
  createTypingSignals,
  MessageBubble,
  SendStatusIcon,
  type TypingSignals,
  translateTextMessage,
  useTypers,
} from './items';
export { DocumentCard, ImageGroupGrid, ImageMessage, VideoMessage } from './media';
export {
  ChatModal,
  ForwardModal,
  MessageInfoLine,
  MessageReaders,
  TranslateToModal,
  translationRefusalText,
} from './modals';
export {
  type AttachRefusal,
  checkAttachments,
  filesFromDataTransfer,
  hasDraggedFiles,
  LinkPreviewCard,
  summarizeAttachRefusal,
} from './previews';
export { ChatScreen } from './screen';
export type { ChatAdapter, ChatItem, ConversationItem } from './types';
export { ChatView, handOverDrafts, takeOverDrafts } from './view';
