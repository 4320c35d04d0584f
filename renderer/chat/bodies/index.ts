export { ConversationItemBody } from './ConversationItemBody';
export { DocumentCard, type DocumentCardProps } from './DocumentCard';
export { DocumentMessage } from './DocumentMessage';
export { LocationMessage } from './LocationMessage';
export { MediaMessageBody } from './MediaMessageBody';
export { isValidCoordinate, staticMapUrl } from './places';
export { useImagenConTestigo } from './useImagenConTestigo';
