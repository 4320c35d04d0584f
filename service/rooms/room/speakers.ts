import { SpeakerInfo } from '@livekit/protocol';
import type { Participant } from './participant';
import { SILENCE } from './publishedTrack';

/** What is quieter counts as noise of the room. */
const SPEAKING_DECIBELS_DOWN = 40;

/** Knows who is speaking, and tells only what has changed. */
export function createSpeakers() {
  let speaking = new Set<string>();
  return {
    listen(participants: Iterable<Participant>): SpeakerInfo[] {
      const news: SpeakerInfo[] = [];
      const stillSpeaking = new Set<string>();
      for (const { sid, tracks } of participants) {
        const levels = [...tracks.values()].map((track) => track.takeLoudness());
        const decibelsDown = Math.min(SILENCE, ...levels);
        const active = decibelsDown < SPEAKING_DECIBELS_DOWN;
        if (active) stillSpeaking.add(sid);
        if (!active && !speaking.has(sid)) continue;
        news.push(new SpeakerInfo({ sid, level: active ? 10 ** (-decibelsDown / 20) : 0, active }));
      }
      speaking = stillSpeaking;
      return news;
    },
  };
}
