import { storage } from '../core/storage';

export type { ChatRouteState } from './chatRouteState';
export { foldForSearch } from './foldForSearch';

export function forgetRecentEmojis(): void {
  storage.removeItem('tavio.emojis.recientes');
}
