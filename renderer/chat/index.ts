export type { ChatRouteState } from './chatRouteState';
export { foldForSearch } from './foldForSearch';
export { forgetRecentEmojis } from './helpers';
export { probeBlobUrl } from './media/probeBlobUrl';
