import type { Track } from 'livekit-client';
import type { OriginalVoiceSettings } from '../../core/volumes';
import { clampOriginalVoiceVolume, clampTranslationVolume } from '../../core/volumes';
import { isTranslatorBot, isTranslatorTrack } from '../conventions';

/**
 * How a voice plays: a translation at its own volume, a person quietly underneath, or a person heard
 * directly, with nothing in front.
 */
export type AudioChannel = 'translation' | 'original' | 'full';

/** Somebody's track, and what its listener wants. Languages are short codes. */
export interface SubscriptionInput {
  identity: string;
  trackName: string;
  kind: `${Track.Kind}`;
  source: `${Track.Source}`;
  myLanguage: string;
  peerLanguage?: string;
  translationEnabled: boolean;
  originalVoice: OriginalVoiceSettings;
  /** False when the person's picture has no tile on the screen. */
  enLaRejilla?: boolean;
  /** False where shared screens aren't drawn. */
  laPantallaSeVe?: boolean;
  /** True when nobody translates this person, false when somebody does or may soon. */
  sinTraduccion?: boolean;
}

export interface SubscriptionDecision {
  subscribe: boolean;
  /** Only for sound that is subscribed. */
  channel?: AudioChannel;
  /** For the log. */
  reason: string;
}

/** So long a translator may take to begin, before a person is heard directly. */
export const UNTRANSLATED_GRACE_MS = 6000;

/** Which tracks of a room one receives, and how loud: the one rule for every call and meeting. */
export function decideTrackSubscription(input: SubscriptionInput): SubscriptionDecision {
  const { kind, source } = input;
  if (kind === 'video' || source === 'camera') return decidePicture(input);
  if (kind === 'audio' || source === 'microphone') return decideSound(input);
  return refuse(`pista no reconocida (${kind}/${source})`);
}

/** From 0 to 1. */
export function channelVolume(
  channel: AudioChannel,
  translationPercent: number,
  originalVoicePercent: number,
): number {
  switch (channel) {
    case 'translation':
      return clampTranslationVolume(translationPercent) / 100;
    case 'original':
      return clampOriginalVoiceVolume(originalVoicePercent) / 100;
    case 'full':
      return 1;
  }
}

function decidePicture(input: SubscriptionInput): SubscriptionDecision {
  if (isTranslatorBot(input.identity)) return refuse('vídeo de bot');
  if (input.source === 'screen_share') {
    return input.laPantallaSeVe === false
      ? refuse('pantalla compartida que aquí no se pinta')
      : { subscribe: true, reason: 'pantalla compartida' };
  }
  return input.enLaRejilla === false
    ? refuse('vídeo fuera de la rejilla')
    : { subscribe: true, reason: 'vídeo de peer' };
}

function decideSound(input: SubscriptionInput): SubscriptionDecision {
  if (isTranslatorBot(input.identity)) return decideTranslator(input);
  if (!input.translationEnabled) return play('full', 'sin traducción, audio directo');
  const { peerLanguage, sinTraduccion, originalVoice } = input;
  if (peerLanguage && peerLanguage === input.myLanguage) {
    return play('full', `peer habla mi idioma (${peerLanguage})`);
  }
  if (sinTraduccion) return play('full', 'nadie traduce a esta persona: se oye su voz original');
  if (!peerLanguage && sinTraduccion === undefined) {
    return play('full', 'idioma desconocido: se oye su voz original');
  }
  return originalVoice.enabled
    ? play('original', `voz original de fondo al ${originalVoice.volumePercent}%`)
    : refuse('voz original desactivada, escucharé la traducción');
}

function decideTranslator(input: SubscriptionInput): SubscriptionDecision {
  const { trackName, myLanguage } = input;
  if (!input.translationEnabled) return refuse('traducción desactivada');
  if (!isTranslatorTrack(trackName)) return refuse(`nombre de track no válido: "${trackName}"`);
  return trackName.endsWith(`_${myLanguage}`)
    ? play('translation', `traducción a ${myLanguage}`)
    : refuse(`traducción a otro idioma: "${trackName}"`);
}

function play(channel: AudioChannel, reason: string): SubscriptionDecision {
  return { subscribe: true, channel, reason };
}

function refuse(reason: string): SubscriptionDecision {
  return { subscribe: false, reason };
}
