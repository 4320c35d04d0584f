import { TrackSource, TrackType } from '@livekit/protocol';
import { showFilm } from './films';
import { createParticipant, createTrack, type Room } from './room';
import { keepTalking } from './talking';

export interface SampleSpeaker {
  identity: string;
  name: string;
  language: string;
  /** What the camera sees; without it there is only the voice. */
  film?: Buffer;
}

interface Needs {
  room: Room;
  /** Has the phrase at this place said in the other languages. */
  translate(identity: string, position: number): void;
}

/** A person who talks by themselves. */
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
  const onPhrase = (position: number) => translate(identity, position);
  const end = keepTalking({ room, participant, voice, language, onPhrase });
  if (speaker.film) showFilm(room, participant, speaker.film);
  room.add(participant);
  return {
    leave(): void {
      end();
      room.remove(participant);
    },
  };
}
