import { AUTH_TOKEN_KEY } from '../constants';
import { AuthStore, type UserRecord } from '../session';
import { storage } from '../storage';

/** Makes somebody the signed-in person of the window under test; null signs out. */
export function signInAs(id: string | null): void {
  AuthStore.setState({ user: id ? ({ id, username: id } as UserRecord) : null });
  storage.setItem(AUTH_TOKEN_KEY, id ? `token-of-${id}` : '');
}
