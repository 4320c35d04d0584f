export { attachmentKindIcon } from './attachmentKindIcon';
export { EmojiPicker, type EmojiPickerProps } from './EmojiPicker';
export { type FileOpener, getFileOpener } from './fileOpener';
export { type AttachmentExpiry, attachmentExpiry, formatBytes } from './formats';
export { formatPositive, parseMessageMetadata } from './metadata';
export { forgetRecentEmojis } from './recentEmojis';
export { type SaveResult, saveDialogFilterTexts, saveWithDialog } from './saveWithDialog';
export {
  activeTypers,
  parseMeetingTyping,
  parseTyper,
  summarizeTypers,
  TYPING_EXPIRY_MS,
  type Typer,
  type TypingSummary,
  updateTypers,
} from './typers';
