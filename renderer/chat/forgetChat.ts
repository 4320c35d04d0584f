import { forgetRecentEmojis } from './helpers';

/** The next person chooses their own. */
export function forgetChat(): void {
  forgetRecentEmojis();
}
