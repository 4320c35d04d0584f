import { logger } from '../../core/log';
import { asTexts } from '../../core/net';

const KEY = 'tavio.emojis.recientes';
const MAX_RECENT_EMOJIS = 16;

/** Newest first. */
export function readRecentEmojis(): string[] {
  try {
    return asTexts(JSON.parse(localStorage.getItem(KEY) ?? '[]'));
  } catch (error) {
    logger.messaging.warn('[Emojis] No se pudieron leer los recientes:', error);
    return [];
  }
}

export function addRecentEmoji(emoji: string): void {
  const others = readRecentEmojis().filter((other) => other !== emoji);
  const list = [emoji, ...others].slice(0, MAX_RECENT_EMOJIS);
  try {
    localStorage.setItem(KEY, JSON.stringify(list));
  } catch (error) {
    logger.messaging.warn('[Emojis] No se pudieron guardar los recientes:', error);
  }
}

/** They go with the person who chose them. */
export function forgetRecentEmojis(): void {
  try {
    localStorage.removeItem(KEY);
  } catch (error) {
    logger.messaging.warn('[Emojis] No se pudieron olvidar los recientes:', error);
  }
}
