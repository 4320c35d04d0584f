import type { RoomOptions } from 'livekit-client';
import { nonEmptyText } from '../../core/net';

/** The client's name for it: it says nothing about the device. */
export const CONNECTION_BROKE = 'ConnectionError';

/** On phones and tablets of one maker several voices play together only when the page mixes them. */
export function webAudioMixOption(
  userAgent = globalThis.navigator?.userAgent ?? '',
  touchPoints = globalThis.navigator?.maxTouchPoints ?? 0,
): Pick<RoomOptions, 'webAudioMix'> {
  // Tablets call themselves computers.
  const isTablet = userAgent.includes('Macintosh') && touchPoints > 1;
  return isTablet || /iPad|iPhone|iPod/.test(userAgent) ? { webAudioMix: true } : {};
}

export function errorName(error: unknown): string {
  const name = (error as { name?: unknown } | null | undefined)?.name;
  return nonEmptyText(name) ?? 'Error';
}
