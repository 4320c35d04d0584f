import type { Room } from '../room';
import { readDeclaration } from './languages';
import { createTranslator, type Translator, type Words } from './translator';

export { TRANSCRIPT_TOPIC } from './translator';
export type { Words };

export type Translators = ReturnType<typeof addTranslators>;

/** Gives every person in the room a translator, and keeps it up with who listens in which language. */
export function addTranslators(room: Room, onWords?: (words: Words) => void) {
  const translators = new Map<string, Translator>();
  let isDue = false;
  let isOver = false;

  function follow(): void {
    isDue = false;
    if (isOver) return;
    const people = new Set(room.people());
    for (const [identity, translator] of translators) {
      if (people.has(translator.speaker)) continue;
      translators.delete(identity);
      translator.close();
    }
    for (const person of people) {
      if (translators.has(person.identity)) continue;
      const translator = createTranslator(room, person, onWords);
      translators.set(person.identity, translator);
      room.add(translator.participant);
    }
    for (const translator of translators.values()) translator.follow();
  }

  // What the translators change themselves brings them here again, until nothing is left to do.
  function changed(): void {
    if (!isDue) setImmediate(follow);
    isDue = true;
  }

  const unwatch = room.watch({
    changed,
    heard(from, packet) {
      const language = readDeclaration(packet);
      if (!language || language === from.spokenLanguage) return;
      from.spokenLanguage = language;
      room.update(from);
    },
    tick() {
      for (const translator of translators.values()) translator.tick();
    },
  });
  changed();

  return {
    /** For speakers whose phrases are known. */
    translate: (identity: string, position: number) =>
      translators.get(identity)?.translate(position),

    close(): void {
      isOver = true;
      unwatch();
      for (const translator of translators.values()) translator.close();
    },
  };
}
