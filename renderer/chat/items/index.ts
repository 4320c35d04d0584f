export { ChatMessageItem, type ChatMessageItemProps } from './ChatMessageItem';
export {
  cachedTranslation,
  chatItemKind,
  chatItemStatus,
  parseReadBy,
  toChatAttachment,
  toChatItem,
  wasLost,
} from './conversationItem';
export { InlineEditBox, type InlineEditBoxProps } from './InlineEditBox';
export { MessageBubble, type MessageBubbleProps } from './MessageBubble';
export { isUploading } from './messageMenu';
export { OptionsButton, type OptionsButtonProps } from './OptionsButton';
export { SendStatusIcon } from './SendStatusIcon';
export {
  canDeleteMessageForEveryone,
  canEditMessage,
  DELETE_FOR_EVERYONE_WINDOW_MS,
  EDIT_WINDOW_MS,
} from './timeRules';
export {
  sourceLanguageOf,
  type TextTranslation,
  translateTextMessage,
} from './translateTextMessage';
export {
  createTypingSignals,
  parseDirectTyping,
  parseGroupTyping,
  type TypingSignals,
  useTypers,
} from './typingSignals';
export { CHAT_CAPABILITIES, type ConversationAdapter, useChatAdapter } from './useChatAdapter';
export { useItemBubble } from './useItemBubble';
