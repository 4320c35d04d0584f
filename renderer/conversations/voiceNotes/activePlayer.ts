/** The one player of the window that plays, and how to pause it. */
let active: { token: object; pause: () => void } | undefined;

/** Whoever else plays is paused first. */
export function claimActivePlayer(token: object, pause: () => void): void {
  if (active?.token !== token) active?.pause();
  active = { token, pause };
}

export function isAnythingPlaying(): boolean {
  return active !== undefined;
}

export function releaseActivePlayer(token: object): void {
  if (active?.token === token) active = undefined;
}
