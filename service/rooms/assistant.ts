import { TrackSource, TrackType } from '@livekit/protocol';
import { dataPacket } from './dataPacket';
import { createParticipant, createTrack, type Room } from './room';
import { keepTalking } from './talking';
import { TRANSCRIPT_TOPIC } from './translation';
import { phraseIn } from './voices';

/** Who talks with somebody alone. Its voice has the name of a translation into their language. */
export function addAssistant(room: Room, language: string): void {
  const identity = `assistant_${room.name}`;
  const participant = createParticipant({ identity, name: 'Tavio', isPerson: false });
  const name = `translator_${language}`;
  const voice = createTrack({ type: TrackType.AUDIO, source: TrackSource.MICROPHONE, name });
  participant.tracks.set(voice.info.sid, voice);
  keepTalking({
    room,
    participant,
    voice,
    language,
    onPhrase(position) {
      const payload = {
        type: 'translation_text',
        text: phraseIn(language, position),
        language,
        source_language: language,
        source_user: identity,
        segment_id: `${participant.sid}-${position}`,
        timestamp: new Date().toISOString(),
      };
      room.send(dataPacket({ topic: TRANSCRIPT_TOPIC, payload, from: participant }), participant);
    },
  });
  room.add(participant);
}
