export { clearFirstLoadFailed, markFirstLoadFailed } from './firstLoad';
export type { FileToSend, MessagesState, TextToSend } from './messagesState';
export { useMessagesStore } from './messagesStore';
export { withUploads } from './runningUploads';
export { useShownMessages } from './shownMessages';
