import type { Room } from 'livekit-client';
import { isServiceParticipant } from '../conventions';
import { hasTranslatorTrackFor, isCoveredByTranslator, listPublishedTracks } from './coverage';
import { UNTRANSLATED_GRACE_MS } from './subscriptionRule';

/** Who in a room is translated for the listener, at one moment. */
export interface TranslationCheck {
  /** People whom nobody translates, and who had time enough to get a translator. */
  confirmados: ReadonlySet<string>;
  sinIdiomaPeroTraducidos: ReadonlySet<string>;
  /** In milliseconds; absent when time alone changes nothing. */
  volverAMirarEn?: number;
}

export const NOTHING_CHECKED: TranslationCheck = {
  confirmados: new Set(),
  sinIdiomaPeroTraducidos: new Set(),
};

/** Times how long each person has spoken another language without a translator. */
export class UntranslatedClock {
  private since = new Map<string, number>();

  /** `myLanguage` is absent while the listener wants no translation. */
  check(
    room: Room,
    myLanguage: string | undefined,
    languages: Map<string, string>,
  ): TranslationCheck {
    const now = performance.now();
    const earlier = this.since;
    // Who isn't found uncovered in this look begins anew in a later one.
    this.since = new Map();
    if (myLanguage === undefined) return NOTHING_CHECKED;

    const published = listPublishedTracks(room);
    const confirmados = new Set<string>();
    const sinIdiomaPeroTraducidos = new Set<string>();
    const waits: number[] = [];
    for (const { identity, trackPublications } of room.remoteParticipants.values()) {
      if (isServiceParticipant(identity)) continue;
      const language = languages.get(identity);
      if (!language) {
        if (hasTranslatorTrackFor(identity, myLanguage, published)) {
          sinIdiomaPeroTraducidos.add(identity);
        }
        continue;
      }
      if (language === myLanguage || trackPublications.size === 0) continue;
      if (isCoveredByTranslator(identity, myLanguage, published)) continue;
      const since = earlier.get(identity) ?? now;
      this.since.set(identity, since);
      const remaining = UNTRANSLATED_GRACE_MS - (now - since);
      if (remaining > 0) waits.push(remaining);
      else confirmados.add(identity);
    }
    const volverAMirarEn = waits.length > 0 ? Math.min(...waits) : undefined;
    return { confirmados, sinIdiomaPeroTraducidos, volverAMirarEn };
  }
}
