import type { BridgeFailure, DesktopApi } from '../../bridge';
import { desktopApi } from '../core/desktop';
import { currentAccountId, sameAccount } from '../core/session';

export type AccountDatabase = DesktopApi['db'];

/** A page in a plain browser has none. */
export function hasDatabase(): boolean {
  return desktopApi.db !== undefined;
}

/**
 * The open database, for an operation of several requests. Between two of them another person may
 * sign in, whose database is then the open one: what is left of the operation is refused.
 */
export function accountDatabase(): AccountDatabase {
  const isSameAccount = watchAccount();
  return new Proxy({} as AccountDatabase, {
    get: (_empty, name) => (isSameAccount() ? Reflect.get(desktopApi.db, name) : refuse),
  });
}

/** Answers, whenever it is asked, whether the account of this moment is still the signed-in one. */
export function watchAccount(): () => boolean {
  const account = currentAccountId();
  return () => sameAccount(currentAccountId(), account);
}

/** The same for work of several steps: what it answers throws once another account is signed in. */
export function holdAccount(): () => void {
  const isSameAccount = watchAccount();
  return () => {
    if (!isSameAccount()) throw new Error('ACCOUNT_CHANGED');
  };
}

async function refuse(): Promise<BridgeFailure> {
  return { success: false, error: 'ACCOUNT_CHANGED' };
}
