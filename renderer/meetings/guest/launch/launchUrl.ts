let launchUrl: string | undefined;

/**
 * Remembers the address that the page was opened with, and takes somebody's own invitation out of the
 * address bar and the history, where the next one at this computer would find it.
 */
export function captureLaunchUrl(): void {
  launchUrl = location.href;
  if (!URL.canParse(launchUrl)) return;
  const shown = new URL(launchUrl);
  if (!shown.searchParams.has('t')) return;
  shown.searchParams.delete('t');
  history.replaceState(history.state, '', shown.pathname + shown.search + shown.hash);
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
