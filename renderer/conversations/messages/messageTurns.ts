import { holdAccount } from '../../store';

const lastTurns = new Map<string, Promise<unknown>>();

/**
 * What happens to one message happens one after the other. A correction may come while the text that
 * it corrects is still being stored, and would find nothing to correct. Nothing happens any more
 * once another person is signed in, who may know the same message.
 */
export function inTurn<Value>(messageId: string, work: () => Promise<Value>): Promise<Value> {
  const checkAccount = holdAccount();
  const begin = () => {
    checkAccount();
    return work();
  };
  const turn = (lastTurns.get(messageId) ?? Promise.resolve()).then(begin, begin);
  lastTurns.set(messageId, turn);
  const end = () => {
    if (lastTurns.get(messageId) === turn) lastTurns.delete(messageId);
  };
  turn.then(end, end);
  return turn;
}

/** For what concerns messages that may still be on their way into the database. */
export async function untilTurnsEnd(): Promise<void> {
  await Promise.allSettled([...lastTurns.values()]);
}
