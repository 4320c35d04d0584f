import { forgetRecentEmojis } from './helpers';
import { forgetDrafts, forgetVoiceNotes } from './view';

/** The next person chooses their own emojis, and finds nothing that this one had begun to write. */
export function forgetChat(): void {
  forgetRecentEmojis();
  forgetDrafts();
  forgetVoiceNotes();
}
