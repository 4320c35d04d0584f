import { currentAccountId, sessionSignal } from '../../core/session';
import type { WizardState } from './getNumber';
import type { RequirementValues } from './requirements';

interface BegunWork {
  /** A number that is to be ordered. */
  order?: WizardState;
  /** For a number whose papers were refused. */
  correction?: { numberId: number; values: RequirementValues };
}

/** By account, what was filled in and not yet sent, for who comes back to it. Never on the disk. */
const begun = new Map<string, BegunWork>();

export function begunWork(): BegunWork {
  return begun.get(currentAccountId() ?? '') ?? {};
}

/** Without a value it is done, or was given up. */
export function keepWork(changes: BegunWork): void {
  if (begun.size === 0) {
    sessionSignal().addEventListener('abort', () => begun.clear(), { once: true });
  }
  begun.set(currentAccountId() ?? '', { ...begunWork(), ...changes });
}
