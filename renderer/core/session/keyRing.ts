import { create } from 'zustand';
import { type BridgeResult, KEY_STORE_LOCKED, KEY_STORE_MISSING } from '../../../bridge';
import { AUTH_TOKEN_KEY } from '../constants';
import { desktopApi, hasDesktop } from '../desktop';

/** "missing": it is switched off, or there is none, so that the desktop has nothing to ask for. */
export type KeyRingTrouble = 'shut' | 'missing';

/** The session is encrypted with a key that the desktop's key ring keeps. */
export type KeyRingPhase =
  | 'open'
  /** The desktop asks the person for the password. */
  | 'asking'
  | KeyRingTrouble
  /** The person goes on without the session that lies there. */
  | 'left-shut';

export const KeyRingStore = create<{ phase: KeyRingPhase }>(() => ({ phase: 'open' }));

type Choice = 'ask' | 'leave';
let choose: (choice: Choice) => void = () => {};

/** The desktop asks once more. */
export const askForKeyRing = () => choose('ask');
/** A session begun then lasts until the application ends, or until the key ring opens after all. */
export const leaveKeyRingShut = () => choose('leave');

/** The person may open it in another program, too. Each look at one that is switched off starts its program. */
const LOOK_INTERVALS_MS = { shut: 2000, missing: 10_000 };

/**
 * Reads a stored value, for as long as it takes the person to open the key ring. With `mayAsk` the
 * desktop asks for its password.
 */
export async function readThroughKeyRing<Answer extends BridgeResult>(
  read: (mayAsk: boolean) => Promise<Answer>,
): Promise<Answer> {
  let answer = await read(false);
  let isAsking = true;
  let wasMissing = false;
  for (let trouble = troubleIn(answer); trouble; trouble = troubleIn(answer)) {
    const isMissing = trouble === 'missing';
    // Once it is there, the desktop can ask for its password.
    isAsking = !isMissing && (isAsking || wasMissing);
    wasMissing = isMissing;
    KeyRingStore.setState({ phase: isAsking ? 'asking' : trouble });
    const chosen = new Promise<Choice>((resolve) => {
      choose = resolve;
    });
    const reading: Promise<Answer> = isAsking
      ? read(true)
      : nextLook(trouble).then(() => read(false));
    const outcome: Answer | Choice = await Promise.race([reading, chosen]);
    if (outcome === 'leave') {
      KeyRingStore.setState({ phase: 'left-shut' });
      return answer;
    }
    isAsking = outcome === 'ask';
    if (outcome !== 'ask') answer = outcome;
  }
  KeyRingStore.setState({ phase: 'open' });
  return answer;
}

/** Before something else is read again that needs the key ring. Asks nobody when it is open. */
export async function openKeyRing(): Promise<void> {
  if (hasDesktop()) await desktopApi.persistentStore.get(AUTH_TOKEN_KEY, true);
}

/** Why something can't be read. Nothing when that has to do with no key ring. */
export function troubleIn(answer: BridgeResult): KeyRingTrouble | undefined {
  return answer.success ? undefined : TROUBLES[answer.error ?? ''];
}

const TROUBLES: Partial<Record<string, KeyRingTrouble>> = {
  [KEY_STORE_LOCKED]: 'shut',
  [KEY_STORE_MISSING]: 'missing',
};

/** Earlier for who comes back to the window, perhaps from the desktop's settings. */
function nextLook(trouble: KeyRingTrouble): Promise<void> {
  return new Promise((resolve) => {
    const end = () => {
      clearTimeout(timer);
      removeEventListener('focus', end);
      resolve();
    };
    const timer = setTimeout(end, LOOK_INTERVALS_MS[trouble]);
    addEventListener('focus', end);
  });
}
