import { useEffect, useEffectEvent, useState } from 'react';
import { addListeners, type CallEvents, callSocketService } from '../../../core/sockets';
import {
  heedData,
  isTrustedServiceSender,
  listenToRoom,
  parseTranscriptPacket,
  type Room,
  useFleetingValue,
} from '../../../rooms';
import { type CallSubtitle, SUBTITLE_SHOWN_MS, toSubtitle } from '../callStore';

/** A translation belongs to what was said shortly before it. */
const ORIGINAL_TRANSCRIPT_MAX_AGE_MS = 10_000;

interface CallSubtitlesOptions {
  room: Room | null;
  translationEnabled: boolean;
  callSessionId: string;
  myLanguage: string;
  /** Into which the person's own words are translated. */
  peerLanguage?: string;
  myId: string | undefined;
}

/** What either side said last, each for a moment: from the service, and from the room's translators. */
export function useCallSubtitles(options: CallSubtitlesOptions) {
  const { room, translationEnabled, callSessionId, myLanguage, peerLanguage, myId } = options;
  const [theirLine, setTheirLine] = useState<CallSubtitle | null>(null);
  const [myLine, setMyLine] = useState<CallSubtitle | null>(null);
  const [myWords, setMyWords] = useState<{ text: string; atMs: number } | null>(null);

  useEffect(() => {
    if (!translationEnabled || !callSessionId) return;
    return addListeners<CallEvents>(callSocketService, {
      translation_text(event) {
        if (event.call_session_id === callSessionId) setTheirLine(toSubtitle(event));
      },
    });
  }, [translationEnabled, callSessionId]);

  const read = useEffectEvent((payload: Uint8Array, sender: string) => {
    const packet = parseTranscriptPacket(payload);
    if (!packet || !isTrustedServiceSender(sender)) return;
    const isMine = packet.source_user === myId;
    if (packet.type === 'original_transcript') {
      if (!isMine) return;
      const { original_text: text, original_language: source_language } = packet;
      setMyWords({ text, atMs: Date.now() });
      setMyLine(toSubtitle({ ...packet, text, source_language, language: peerLanguage }));
    } else if (packet.language === myLanguage) {
      if (!isMine) return setTheirLine(toSubtitle({ ...packet }));
      const isRecent = myWords && Date.now() - myWords.atMs <= ORIGINAL_TRANSCRIPT_MAX_AGE_MS;
      setMyLine(toSubtitle({ ...packet, text: isRecent ? myWords.text : packet.text }));
    }
  });
  useEffect(() => {
    if (!translationEnabled || !room) return;
    return listenToRoom(room, { dataReceived: heedData(read) });
  }, [translationEnabled, room]);

  return {
    currentSubtitle: useFleetingValue(theirLine, SUBTITLE_SHOWN_MS),
    mySubtitle: useFleetingValue(myLine, SUBTITLE_SHOWN_MS),
  };
}
