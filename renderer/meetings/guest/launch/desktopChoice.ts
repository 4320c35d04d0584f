import { MEETINGS_DEEPLINK_SCHEME } from '../../../core/constants';
import { storage } from '../../../core/storage';

/** Where somebody wants to take part when a link opens. */
export type ClientPreference = 'browser' | 'app';

const PREFERENCE_KEY = 'tavio_guest_client_preference';
const MIN_DESKTOP_WIDTH = 768;

export function readClientPreference(): ClientPreference | undefined {
  const choice = storage.getItem(PREFERENCE_KEY);
  return choice === 'browser' || choice === 'app' ? choice : undefined;
}

export function saveClientPreference(choice: ClientPreference): void {
  storage.setItem(PREFERENCE_KEY, choice);
}

/** Whether the desktop application may be installed here: not on a phone. */
export function isDesktopLikeScreen(): boolean {
  try {
    return matchMedia('(pointer: fine)').matches && innerWidth >= MIN_DESKTOP_WIDTH;
  } catch {
    return false;
  }
}

export function buildAppDeepLink(joinCode: string, inviteToken?: string): string {
  const link = `${MEETINGS_DEEPLINK_SCHEME}://meet/${encodeURIComponent(joinCode)}`;
  return inviteToken ? `${link}?t=${encodeURIComponent(inviteToken)}` : link;
}

/** The page stays; the system opens the application beside it, if there is one. */
export function openDesktopApp(joinCode: string, inviteToken?: string): void {
  location.href = buildAppDeepLink(joinCode, inviteToken);
}
