export type { ChatRouteState } from './chatRouteState';
export { foldForSearch } from './foldForSearch';
export { AvatarViewer } from './header';
export { forgetRecentEmojis, formatClock } from './helpers';
export { copyToClipboard } from './items/copyToClipboard';
export { openLocalFile } from './media/localFile';
export { fetchServerFile, fileReference } from './media/serverFile';
export { ChatScreen } from './screen';
