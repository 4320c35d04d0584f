export type { ChatRouteState } from './chatRouteState';
export { foldForSearch } from './foldForSearch';
export { forgetRecentEmojis, formatClock } from './helpers';
export { copyToClipboard } from './items/copyToClipboard';
export { FullScreenLayer } from './media/FullScreenLayer';
export { openLocalFile } from './media/localFile';
export { fetchServerFile, fileReference } from './media/serverFile';
export { ChatScreen } from './screen';
