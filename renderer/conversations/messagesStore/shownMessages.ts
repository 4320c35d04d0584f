import { create } from 'zustand';
import type { MessageRow } from '../../../bridge';
import { atIntervals } from '../../core/helpers';
import { useMessagesStore } from './messagesStore';

/** So long may what others write wait to be shown together. */
const TOGETHER_MS = 500;

/**
 * The messages of the open conversation as its screen draws them. Of many that come at once it shows the first, and
 * what follows together: to draw the list for each would keep everything else waiting. All other changes show at once.
 */
export const useShownMessages = create<MessageRow[]>()(() => []);

const show = () => useShownMessages.setState(useMessagesStore.getState().messages, true);
const arrivals = atIntervals(TOGETHER_MS, show);

useMessagesStore.subscribe(({ messages, isLoadingMore }, before) => {
  if (messages === before.messages) return;
  // Who scrolls up waits for the older ones.
  if (!isLoadingMore && bringsNews(useShownMessages.getState(), messages)) arrivals.call();
  else show();
});

/** Only of others, in the conversation that is shown already. */
function bringsNews(shown: MessageRow[], messages: MessageRow[]): boolean {
  if (!shown[0] || shown[0].conversation_id !== messages[0]?.conversation_id) return false;
  const known = new Set(shown.map(({ id }) => id));
  const news = messages.filter(({ id }) => !known.has(id));
  return news.length > 0 && news.every(({ is_local }) => !is_local);
}
