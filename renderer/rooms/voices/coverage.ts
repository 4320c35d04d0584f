/*
 * Tells from a room's publications whether a translator serves a speaker in one language. The room
 * is flattened once into plain pairs, and the other functions search that list, so one look can
 * ask about many speakers.
 */
import type { Room } from 'livekit-client';
import { botSourceIdentity, isTranslatorTrack } from '../conventions';

export interface PublishedTrack {
  identity: string;
  /** Empty when it has none. */
  trackName: string;
}

/**
 * A participant without publications adds no entry, so a translator that has published nothing yet
 * counts as absent.
 */
export function listPublishedTracks({ remoteParticipants }: Room): PublishedTrack[] {
  return [...remoteParticipants.values()].flatMap(({ identity, trackPublications }) =>
    [...trackPublications.values()].map(({ trackName = '' }) => ({ identity, trackName })),
  );
}

export function hasTranslatorTrackFor(
  speaker: string,
  language: string,
  published: readonly PublishedTrack[],
): boolean {
  const ending = `_${language.toLowerCase()}`;
  return published.some(
    ({ identity, trackName }) =>
      isTranslatorTrack(trackName) &&
      trackName.toLowerCase().endsWith(ending) &&
      botSourceIdentity(identity) === speaker,
  );
}

/** Also while the speaker's translator is in the room and has yet to publish its languages. */
export function isCoveredByTranslator(
  speaker: string | undefined,
  language: string | undefined,
  published: readonly PublishedTrack[],
): boolean {
  // Without a speaker or a language there is nothing to wait for, so the answer is yes.
  if (!speaker || !language || hasTranslatorTrackFor(speaker, language, published)) return true;
  const translators = published.filter(({ identity }) => botSourceIdentity(identity) === speaker);
  return (
    translators.length > 0 && !translators.some(({ trackName }) => isTranslatorTrack(trackName))
  );
}
