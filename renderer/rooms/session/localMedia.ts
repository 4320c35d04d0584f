import type { LocalParticipant, RoomOptions } from 'livekit-client';
import { logger } from '../../core/log';
import { nonEmptyText } from '../../core/net';

export type MediaKind = 'microphone' | 'camera';

/** On phones and tablets of one maker several voices play together only when the page mixes them. */
export function webAudioMixOption(
  userAgent = globalThis.navigator?.userAgent ?? '',
  touchPoints = globalThis.navigator?.maxTouchPoints ?? 0,
): Pick<RoomOptions, 'webAudioMix'> {
  // Tablets call themselves computers.
  const isTablet = userAgent.includes('Macintosh') && touchPoints > 1;
  return isTablet || /iPad|iPhone|iPod/.test(userAgent) ? { webAudioMix: true } : {};
}

/** The client itself hopes for ten seconds each time. */
export const MEDIA_TRIES = 4;
/** The client's name for it: it says nothing about the device. */
export const CONNECTION_BROKE = 'ConnectionError';

/**
 * Switches a device until it is as the person wants it, who may change their mind while it opens, or go.
 * Answers the name of what went wrong.
 */
export async function settleMedia(
  participant: LocalParticipant,
  kind: MediaKind,
  tries: number,
  /** Undefined once the person is gone. */
  getWish: () => boolean | undefined,
): Promise<string | undefined> {
  let on = isMediaOn(participant, kind);
  let triesLeft = tries;
  while (getWish() === !on) {
    const failure = await switchMedia(participant, kind, !on);
    if (!failure) on = !on;
    else triesLeft -= 1;
    if (failure && (failure !== CONNECTION_BROKE || triesLeft === 0)) return failure;
  }
  return undefined;
}

export function isMediaOn(participant: LocalParticipant, kind: MediaKind): boolean {
  return kind === 'microphone' ? participant.isMicrophoneEnabled : participant.isCameraEnabled;
}

/** Answers the name of what went wrong: the person stays in the room as they are. */
async function switchMedia(
  participant: LocalParticipant,
  kind: MediaKind,
  on: boolean,
): Promise<string | undefined> {
  try {
    if (kind === 'microphone') await participant.setMicrophoneEnabled(on);
    else await participant.setCameraEnabled(on);
    return undefined;
  } catch (error) {
    logger.livekit.warn(`🎤 [Room] the ${kind} could not be turned ${on ? 'on' : 'off'}`, error);
    return errorName(error);
  }
}

/** For the log: whether anybody can hear this person is the first question when something is wrong. */
export function describeMedia(participant: LocalParticipant, wantsMicrophone: boolean): string {
  const isPublished = participant.audioTrackPublications.size > 0;
  const microphone = participant.isMicrophoneEnabled ? 'sí' : 'SILENCIADO';
  const tracks = participant.trackPublications.size;
  const silence = wantsMicrophone ? '' : ' (entraste en silencio)';
  return `🎤 [Room] Micrófono: ${isPublished ? microphone : 'NO PUBLICADO'}, pistas: ${tracks}${silence}`;
}

/** After a reconnection: the person believes to be heard. */
export function needsMicRepublish(state: {
  quiereElMicro: boolean;
  microEncendido: boolean;
  pistasDeAudio: number;
}): boolean {
  return state.quiereElMicro && (!state.microEncendido || state.pistasDeAudio === 0);
}

export function errorName(error: unknown): string {
  const name = (error as { name?: unknown } | null | undefined)?.name;
  return nonEmptyText(name) ?? 'Error';
}
