export { DeleteOptionsModal } from './DeleteOptionsModal';
export { ForwardModal } from './ForwardModal';
export { languageName } from './languageName';
export { MessageInfoModal } from './MessageInfoModal';
export { TranslateToModal } from './TranslateToModal';
