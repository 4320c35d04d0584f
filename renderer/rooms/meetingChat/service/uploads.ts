import { wait } from '../../../core/helpers';
import { addListeners, messagingSocketService } from '../../../core/sockets';
import { watchAccount } from '../../../store';
import type { AttachResult } from './records';

/** So long a file waits for the line to come back. */
const LONGEST_BREAK_MS = 60_000;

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
      results.push(await sendOverBreaks(() => send(file)));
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

async function sendOverBreaks(send: () => Promise<AttachResult>): Promise<AttachResult> {
  for (;;) {
    const result = await send();
    const mayPass = !result.ok && result.refusal === 'failed';
    if (!mayPass || messagingSocketService.isConnected() || !(await isBackInTime())) return result;
  }
}

async function isBackInTime(): Promise<boolean> {
  const isBack = new AbortController();
  const stopListening = addListeners(messagingSocketService, { connect: () => isBack.abort() });
  await wait(LONGEST_BREAK_MS, isBack.signal);
  stopListening();
  return isBack.signal.aborted;
}
