import type { HistoryPage, HistoryResult } from '../../rooms';

const PAGE_SIZE = 100;
/** Older messages are left out. */
const MOST_MESSAGES = 1000;

type Messages = Extract<HistoryResult, { ok: true }>['value'];

export interface WholeChat {
  /** Oldest first. */
  messages: Messages;
  /** It may go back further. */
  truncated: boolean;
  /** Why a page is missing. */
  error?: Extract<HistoryResult, { ok: false }>['reason'];
}

/** Reads a meeting's chat from its end, page after page. */
export async function fetchAllPages(
  readPage: (meetingId: string, page: HistoryPage) => Promise<HistoryResult>,
  meetingId: string,
): Promise<WholeChat> {
  // A message that comes meanwhile moves the others on, and one of them is read again.
  const found = new Map<string, Messages[number]>();
  const answer = (rest: Omit<WholeChat, 'messages'>) => ({
    messages: [...found.values()].sort(byTime),
    ...rest,
  });
  for (let offset = 0; offset < MOST_MESSAGES; offset += PAGE_SIZE) {
    const page = await readPage(meetingId, { limit: PAGE_SIZE, offset });
    if (!page.ok) return answer({ truncated: false, error: page.reason });
    for (const message of page.value) found.set(message.id, message);
    if (page.rows < PAGE_SIZE) return answer({ truncated: false });
  }
  return answer({ truncated: true });
}

function byTime(one: Messages[number], other: Messages[number]): number {
  return one.sentAt - other.sentAt || (one.id < other.id ? -1 : 1);
}
