import type { Participant, PublishedTrack, Room } from './room';
import { play, recordingOf } from './voices';

/** Long enough for the longest phrase and its translation. */
const PHRASE_INTERVAL_MS = 6000;
/** Nobody hears the first words of somebody who has only just come. */
const FIRST_PHRASE_AFTER_MS = 1000;

interface Talker {
  room: Room;
  participant: Participant;
  voice: PublishedTrack;
  language: string;
  /** Called with the place of each phrase in the conversation, as it begins. */
  onPhrase(position: number): void;
}

/** Says one phrase after the other, as long as somebody is there to hear them. Answers how to stop. */
export function keepTalking(talker: Talker): () => void {
  const { room, participant, voice, language, onPhrase } = talker;
  let position = 0;
  let speaksAtMs = performance.now() + FIRST_PHRASE_AFTER_MS;
  let stop = () => {};

  const unwatch = room.watch({
    changed() {
      if (room.participants.get(participant.identity) !== participant) end();
    },
    tick() {
      if (performance.now() < speaksAtMs) return;
      speaksAtMs = performance.now() + PHRASE_INTERVAL_MS;
      stop = play(recordingOf(language, position), voice);
      onPhrase(position);
      position += 1;
    },
  });

  function end(): void {
    stop();
    unwatch();
  }
  return end;
}
