import { storage } from '../core/storage';

export function forgetRecentEmojis(): void {
  storage.removeItem('tavio.emojis.recientes');
}
