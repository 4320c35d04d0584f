import { readUrl } from '../../../core/helpers';

const LAUNCH_URL_KEY = 'tavio_guest_launch_url';

let launchUrl: string | undefined;

/**
 * Remembers the address that the page was opened with, and takes somebody's own invitation out of the
 * address bar and the history, where the next one at this computer would find it. The tab keeps it, for
 * a page that is loaded again.
 */
export function captureLaunchUrl(): void {
  launchUrl = location.href;
  const shown = withoutInvitation(launchUrl);
  if (shown === launchUrl) {
    const kept = readKept();
    if (kept && withoutInvitation(kept) === shown) launchUrl = kept;
    return;
  }
  keep(launchUrl);
  history.replaceState(history.state, '', shown);
}

export function readLaunchUrl(): string {
  return launchUrl ?? location.href;
}

/** Loads the whole page again, with the invitation. */
export function reloadLaunchUrl(): void {
  const address = readLaunchUrl();
  // An address with a fragment that is shown already would only be scrolled to.
  if (address === location.href) location.reload();
  else location.replace(address);
}

function withoutInvitation(address: string): string {
  const url = readUrl(address);
  if (!url?.searchParams.has('t')) return address;
  url.searchParams.delete('t');
  return url.href;
}

// The browser may forbid to keep anything.
function readKept(): string | null {
  try {
    return sessionStorage.getItem(LAUNCH_URL_KEY);
  } catch {
    return null;
  }
}

function keep(address: string): void {
  try {
    sessionStorage.setItem(LAUNCH_URL_KEY, address);
  } catch {}
}
