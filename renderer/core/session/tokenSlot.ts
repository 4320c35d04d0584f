/**
 * Which credentials this window holds, apart from everything that uses them: the REST client and the
 * sockets ask here, and the session, which is built on both, fills it.
 */

let sessionToken: string | null = null;
let guestToken: string | null = null;
let raiseRestored = () => {};
const restored = new Promise<void>((resolve) => {
  raiseRestored = resolve;
});

/** Held in memory only; the main process keeps the copy that outlives the window. */
export function getAuthToken(): string | null {
  return sessionToken;
}

export function setAuthToken(token: string | null): void {
  sessionToken = token || null;
}

export function clearAuthToken(): void {
  sessionToken = null;
}

/** Lets a guest without an account into the rooms of one meeting. */
export function getSocketGuestToken(): string | null {
  return guestToken;
}

export function setSocketGuestToken(token?: string | null): void {
  guestToken = token || null;
}

/** The window has got back its session token, or knows that it has none. */
export function markTokenRestored(): void {
  raiseRestored();
}

export function waitForTokenRestore(): Promise<void> {
  return restored;
}

export async function getAuthTokenWhenRestored(): Promise<string | null> {
  await waitForTokenRestore();
  return getAuthToken();
}
