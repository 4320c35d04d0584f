import type { MessageRow } from '../../../../bridge';
import { atIntervals, isWindowActive } from '../../../core/helpers';
import type { GetState } from '../messagesState';
import { belongsTo } from './openMessages';

const TOGETHER_MS = 500;

/**
 * What follows from messages once they are stored: where the person looks at them, their conversation is read, and the
 * list shows them. Of many that come at once this is done for all together.
 */
export function createCatchingUp(get: GetState) {
  const arrived: MessageRow[] = [];
  const work = atIntervals(TOGETHER_MS, async () => {
    const rows = arrived.splice(0);
    const { currentConversation: open, markConversationAsRead } = get();
    const isSeen =
      open && isWindowActive() && rows.some((row) => !row.is_local && belongsTo(open, row));
    // First, so that the list never counts as unread what is being read.
    if (isSeen) await markConversationAsRead(open.id);
    listAgain(get, [...new Set(rows.map(({ conversation_id }) => conversation_id))]);
  });
  return {
    catchUp(rows: MessageRow[]): void {
      arrived.push(...rows);
      work.call();
    },
    cancel: work.cancel,
  };
}

/** Brings these conversations up to date in the list. */
export function listAgain(get: GetState, ids: string[]): void {
  const [first] = ids;
  if (ids.length > 1) void get().loadConversations(ids);
  else if (first) void get().refreshConversation(first);
}
