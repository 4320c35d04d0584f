import { TrackSource, TrackType } from '@livekit/protocol';
import { createParticipant, createTrack, type Room } from './room';
import { play, recordingOf } from './voices';

export interface SampleSpeaker {
  identity: string;
  name: string;
  language: string;
}

/** Long enough for the longest phrase and its translation. */
const PHRASE_INTERVAL_MS = 6000;
/** Nobody hears the first words of somebody who has only just come. */
const FIRST_PHRASE_AFTER_MS = 1000;

interface Needs {
  room: Room;
  /** Has the phrase at this place said in the other languages. */
  translate(identity: string, position: number): void;
}

/** A person who says one phrase after the other, as long as somebody is there to hear them. */
export function addSampleSpeaker({ room, translate }: Needs, speaker: SampleSpeaker) {
  const { identity, name, language } = speaker;
  const participant = createParticipant({
    identity,
    name,
    isPerson: true,
    spokenLanguage: language,
    listenLanguage: language,
  });
  const source = TrackSource.MICROPHONE;
  const voice = createTrack({ type: TrackType.AUDIO, source, name: 'microphone' });
  participant.tracks.set(voice.info.sid, voice);
  let position = 0;
  let speaksAtMs = performance.now() + FIRST_PHRASE_AFTER_MS;
  let stop = () => {};

  const unwatch = room.watch({
    changed() {
      if (room.participants.get(identity) !== participant) end();
    },
    tick() {
      if (performance.now() < speaksAtMs) return;
      speaksAtMs = performance.now() + PHRASE_INTERVAL_MS;
      stop = play(recordingOf(language, position), voice);
      translate(identity, position);
      position += 1;
    },
  });

  function end(): void {
    stop();
    unwatch();
  }

  room.add(participant);
  return {
    leave(): void {
      end();
      room.remove(participant);
    },
  };
}
