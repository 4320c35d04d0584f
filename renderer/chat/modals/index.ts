export { ChatModal } from './ChatModal';
export { DeleteOptionsModal } from './DeleteOptionsModal';
export { ForwardModal } from './ForwardModal';
export { languageName } from './languageName';
export { MessageInfoLine, MessageInfoModal, MessageReaders } from './MessageInfoModal';
export { TranslateToModal } from './TranslateToModal';
export { translationRefusalText } from './translationRefusalText';
