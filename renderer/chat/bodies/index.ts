export { ConversationItemBody } from './ConversationItemBody';
export { LocationMessage } from './LocationMessage';
export { MediaMessageBody } from './MediaMessageBody';
export { isValidCoordinate, staticMapUrl } from './places';
export { useImagenConTestigo } from './useImagenConTestigo';
