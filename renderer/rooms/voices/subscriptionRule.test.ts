/*
 * Checks the subscription rule, the volume of each channel and the translator coverage with tables
 * of cases. Each row of the first table overlays a few fields on one base input and names the
 * expected outcome in a single word. The functions under test take plain values, so no room has to
 * be built.
 */
import { describe, expect, it } from 'vitest';
import { isCoveredByTranslator } from './coverage';
import { channelVolume, decideTrackSubscription, type SubscriptionInput } from './subscriptionRule';

/**
 * Has no `peerLanguage` and no `sinTraduccion`, so a row that sets neither lands in the branch for
 * an unknown language.
 */
const VOICE: SubscriptionInput = {
  identity: 'ana',
  trackName: '',
  kind: 'audio',
  source: 'microphone',
  myLanguage: 'es',
  translationEnabled: true,
  originalVoice: { enabled: true, volumePercent: 10 },
};
const CAMERA = { kind: 'video', source: 'camera' } as const;
const SCREEN = { kind: 'video', source: 'screen_share' } as const;
const OFF = { translationEnabled: false };
/**
 * The overlay is shallow and replaces `originalVoice` whole, which is why the volume is repeated
 * here.
 */
const MUTED = { originalVoice: { enabled: false, volumePercent: 10 } };

describe('of the tracks in a room one receives', () => {
  it.each<[string, Partial<SubscriptionInput>, string]>([
    ['no picture of a translator', { ...CAMERA, identity: 'translator_ana' }, 'no'],
    ['a shared screen', { ...SCREEN, enLaRejilla: false }, 'yes'],
    ['no shared screen that nobody draws', { ...SCREEN, laPantallaSeVe: false }, 'no'],
    ['a camera', CAMERA, 'yes'],
    ['no camera without a tile', { ...CAMERA, enLaRejilla: false }, 'no'],
    ['the translation', translator('translator_x_es'), 'translation'],
    ['no translation for others', translator('translator_x_en'), 'no'],
    ['no translation in capitals', translator('translator_x_ES'), 'no'],
    ['no other sound of a translator', translator('hello_es'), 'no'],
    ['who speaks the own language', { peerLanguage: 'es' }, 'full'],
    ['whom nobody translates', { peerLanguage: 'fr', sinTraduccion: true }, 'full'],
    ['whose language nobody knows', MUTED, 'full'],
    ['a translated person underneath', { peerLanguage: 'fr' }, 'original'],
    ['a translated person of unknown language', { sinTraduccion: false }, 'original'],
    ['no original voice when it is off', { ...MUTED, peerLanguage: 'fr' }, 'no'],
    ['no translation when it is off', { ...translator('translator_x_es'), ...OFF }, 'no'],
    ['everybody directly without translation', { peerLanguage: 'fr', ...OFF }, 'full'],
    ['nothing unknown', { kind: 'unknown', source: 'unknown' }, 'no'],
  ])('%s', (_name, input, verdict) => {
    const { subscribe, channel } = decideTrackSubscription({ ...VOICE, ...input });
    // A channel stands for itself. Pictures and refusals carry none, so they become "yes" or "no".
    expect(channel ?? (subscribe ? 'yes' : 'no')).toBe(verdict);
  });
});

// The clamps both bound and round: 2.4 comes out as 5 percent, 77 as 50 and 12.5 as 13. Each
// channel reads only its own column, and "full" reads neither.
it.each([
  ['translation', 2.4, 30, 0.05],
  ['original', 77, 77, 0.5],
  ['original', 12.5, 12.5, 0.13],
  ['full', 5, 0, 1],
] as const)('plays the channel "%s" at %d and %d percent as %d', (channel, own, under, volume) => {
  expect(channelVolume(channel, own, under)).toBe(volume);
});

// Coverage ignores the case of the name's ending, so `translator_x_ES` covers "es", while the
// first table refuses the same name as a track to play.
it.each([
  ['no translator', [], false],
  ['a translator that begins', [['translator_room#ana', 'hello']], true],
  ['a translator into another language', [['translator_room#ana', 'translator_x_en']], false],
  ['a translator into this language', [['translator_ana', 'translator_x_ES']], true],
  ["somebody else's translator", [['translator_ben', 'translator_x_es']], false],
] as const)('with %s a speaker is covered: %s', (_name, tracks, isCovered) => {
  const published = tracks.map(([identity, trackName]) => ({ identity, trackName }));
  expect(isCoveredByTranslator('ana', 'es', published)).toBe(isCovered);
});

/**
 * The identity has to be a translator's, or the rule would treat the track as a person's voice and
 * never look at its name.
 */
function translator(trackName: string): Partial<SubscriptionInput> {
  return { identity: 'translator_room#ana', trackName };
}
