import { create } from 'zustand';
import { type BridgeResult, KEY_STORE_LOCKED } from '../../../bridge';
import { AUTH_TOKEN_KEY } from '../constants';
import { desktopApi, hasDesktop } from '../desktop';

/** The session is encrypted with a key that the desktop's key ring keeps. */
export type KeyRingPhase =
  | 'open'
  /** The desktop asks the person for the password. */
  | 'asking'
  | 'shut'
  /** The person goes on without the session that lies there. */
  | 'left-shut';

export const KeyRingStore = create<{ phase: KeyRingPhase }>(() => ({ phase: 'open' }));

type Choice = 'ask' | 'leave';
let choose: (choice: Choice) => void = () => {};

/** The desktop asks once more. */
export const askForKeyRing = () => choose('ask');
/** A session begun then lasts until the application ends, or until the key ring opens after all. */
export const leaveKeyRingShut = () => choose('leave');

/** The person may open it in another program, too. */
const LOOK_INTERVAL_MS = 2000;

/**
 * Reads a stored value, for as long as it takes the person to open the key ring. With `mayAsk` the
 * desktop asks for its password.
 */
export async function readThroughKeyRing<Answer extends BridgeResult>(
  read: (mayAsk: boolean) => Promise<Answer>,
): Promise<Answer> {
  const look = async () => {
    await new Promise((resolve) => setTimeout(resolve, LOOK_INTERVAL_MS));
    return read(false);
  };
  let answer = await read(false);
  let isAsking = true;
  while (isLocked(answer)) {
    KeyRingStore.setState({ phase: isAsking ? 'asking' : 'shut' });
    const chosen = new Promise<Choice>((resolve) => {
      choose = resolve;
    });
    const outcome: Answer | Choice = await Promise.race([isAsking ? read(true) : look(), chosen]);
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

function isLocked(answer: BridgeResult): boolean {
  return !answer.success && answer.error === KEY_STORE_LOCKED;
}
