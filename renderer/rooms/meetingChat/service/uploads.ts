import { wait, withinTime } from '../../../core/helpers';
import { messagingSocketService } from '../../../core/sockets';
import { watchAccount } from '../../../store';
import type { AttachResult } from './records';

/** So long a file waits for the line to come back. */
const LONGEST_BREAK_MS = 60_000;
/** Before each new try. An upload may notice a break sooner than the line of the messages does. */
const PAUSES_MS = [2000, 30_000];

/** What this window still sends to the chats of meetings. */
const underWay = new Set<Promise<AttachResult[]>>();

/**
 * Sends files one after the other, whatever the person looks at meanwhile, and also when they have left
 * the meeting. Only who signs out takes the rest along.
 */
export function sendInTurn(
  files: readonly File[],
  send: (file: File) => Promise<AttachResult>,
): Promise<AttachResult[]> {
  const isSameAccount = watchAccount();
  const sendAll = async () => {
    const results: AttachResult[] = [];
    for (const file of files) {
      if (!isSameAccount()) break;
      results.push(await sendOverBreaks(() => send(file), isSameAccount));
    }
    return results;
  };
  const results = sendAll();
  underWay.add(results);
  void results.finally(() => underWay.delete(results));
  return results;
}

export const areFilesUnderWay = (): boolean => underWay.size > 0;

/** Answers whether all of them have arrived. */
export async function whenFilesAreSent(): Promise<boolean> {
  const results = await Promise.all(underWay);
  return results.flat().every(({ ok }) => ok);
}

async function sendOverBreaks(
  send: () => Promise<AttachResult>,
  isWanted: () => boolean,
): Promise<AttachResult> {
  for (let tries = 0; ; tries += 1) {
    const result = await send();
    const pauseMs = PAUSES_MS[tries];
    if (result.ok || !result.isBreak || pauseMs === undefined) return result;
    await wait(pauseMs);
    try {
      await withinTime(messagingSocketService.whenConnected(), LONGEST_BREAK_MS);
    } catch {
      return result;
    }
    // The line may be back for the next person who has signed in.
    if (!isWanted()) return result;
  }
}
