import { TrackSource, TrackType } from '@livekit/protocol';
import { dataPacket } from '../dataPacket';
import {
  createParticipant,
  createTrack,
  type MediaPacket,
  type Participant,
  type PublishedTrack,
  type Room,
} from '../room';
import { phraseIn, play, recordingOf } from '../voices';
import { spokenLanguageOf, targetLanguages } from './languages';

export const TRANSCRIPT_TOPIC = 'tavio.transcript';
/** An interpreter begins a moment after the speaker. */
const DELAY_MS = 600;
const PHRASE_INTERVAL_MS = 4000;
/** Quieter than any voice, but louder than a microphone in an empty room. */
const AUDIBLE_DECIBELS_DOWN = 60;

/** Something that was said, with the same in every language in which somebody listens. */
export interface Words {
  speaker: string;
  /** Empty when nobody knows it: then there is no text either. */
  language: string;
  text: string;
  translations: Record<string, string>;
  timestamp: string;
}

export type Translator = ReturnType<typeof createTranslator>;

/**
 * Stands in for a real interpreter of one speaker: it repeats the speaker's own voice on a track for
 * each language, and its words are phrases that the service knows in all of them.
 */
export function createTranslator(
  room: Room,
  speaker: Participant,
  onWords?: (words: Words) => void,
) {
  const participant = createParticipant({
    identity: `translator_${room.name}#${speaker.identity}`,
    name: speaker.name,
    isPerson: false,
  });
  const tracks = new Map<string, PublishedTrack>();
  const delayed = new Set<NodeJS.Timeout>();
  let playing: (() => void)[] = [];
  let phrase = 0;
  let phraseAtMs = Number.NEGATIVE_INFINITY;
  let isHeard = false;

  function later(action: () => void): void {
    const timer = setTimeout(() => {
      delayed.delete(timer);
      action();
    }, DELAY_MS);
    delayed.add(timer);
  }

  function repeat(packet: MediaPacket): void {
    if ((packet.decibelsDown ?? 0) < AUDIBLE_DECIBELS_DOWN) isHeard = true;
    if (tracks.size === 0) return;
    later(() => {
      for (const track of tracks.values()) track.send(packet);
    });
  }

  function write(position: number): void {
    const language = spokenLanguageOf(speaker);
    const about = {
      source_user: speaker.identity,
      display_name: speaker.name,
      segment_id: `${participant.sid}-${phrase++}`,
      timestamp: new Date().toISOString(),
    };
    const { timestamp } = about;
    if (!language) {
      const words = { language, text: '', translations: {}, timestamp };
      onWords?.({ speaker: speaker.identity, ...words });
      return;
    }
    const original = phraseIn(language, position);
    send({
      type: 'original_transcript',
      original_text: original,
      original_language: language,
      // The names under which calls with the assistant read the same.
      text: original,
      language,
      ...about,
    });
    const translations: Words['translations'] = {};
    for (const target of tracks.keys()) {
      const text = phraseIn(target, position);
      translations[target] = text;
      send({
        type: 'translation_text',
        text,
        language: target,
        source_language: language,
        ...about,
      });
    }
    onWords?.({ speaker: speaker.identity, language, text: original, translations, timestamp });
  }

  function send(payload: object): void {
    room.send(dataPacket({ topic: TRANSCRIPT_TOPIC, payload, from: participant }), participant);
  }

  return {
    participant,
    speaker,

    /** Makes the tracks what the people in the room need. */
    follow(): void {
      const wanted = targetLanguages(speaker, room.people());
      const before = [...tracks.keys()].join();
      for (const [language, track] of tracks) {
        if (wanted.includes(language)) continue;
        tracks.delete(language);
        participant.tracks.delete(track.info.sid);
      }
      for (const language of wanted) {
        if (tracks.has(language)) continue;
        const name = `translator_voice_${language}`;
        const source = TrackSource.MICROPHONE;
        const track = createTrack({ type: TrackType.AUDIO, source, name });
        tracks.set(language, track);
        participant.tracks.set(track.info.sid, track);
      }
      if ([...tracks.keys()].join() !== before) room.update(participant);
      // Sample people speak in recordings, which there are in the other languages as well.
      if (!speaker.client) return;
      for (const track of speaker.tracks.values())
        if (track.isMicrophone) track.receivers.add(repeat);
    },

    /** Writes something down from time to time while the speaker can be heard. */
    tick(): void {
      if (!isHeard || performance.now() - phraseAtMs < PHRASE_INTERVAL_MS) return;
      isHeard = false;
      phraseAtMs = performance.now();
      write(phrase);
    },

    /** Says in the other languages what the speaker is saying. */
    translate(position: number): void {
      write(position);
      later(() => {
        for (const stop of playing) stop();
        playing = [...tracks].map(([language, track]) =>
          play(recordingOf(language, position), track),
        );
      });
    },

    close(): void {
      for (const track of speaker.tracks.values()) track.receivers.delete(repeat);
      for (const timer of delayed) clearTimeout(timer);
      for (const stop of playing) stop();
      room.remove(participant);
    },
  };
}
