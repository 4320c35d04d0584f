import type { RemoteParticipant, Room } from 'livekit-client';
import { useCallback, useEffect, useRef, useState } from 'react';
import { logger } from '../../core/log';
import { readName } from '../../core/net';
import { storage } from '../../core/storage';
import { isTranslatorBot, TRANSCRIPT_TOPIC } from '../conventions';
import { listenToRoom } from '../session/mediaRoom';
import { useLatest } from '../session/useLatest';
import { mergeTranscriptPacket, type TranscriptEntry } from './transcript';
import { parseTranscriptPacket, type TranscriptPacket } from './transcriptPackets';
import { transcriptToText } from './transcriptText';

interface RoomTranscriptOptions {
  /** In which the person listens. */
  myLanguage: string;
  myUserId: string;
  enabled: boolean;
}

export interface RoomTranscript {
  /** The newest ones, the oldest of them first. */
  entries: readonly TranscriptEntry[];
  /** Of the others: nobody needs their own words in large letters. */
  latest: TranscriptEntry | undefined;
  /** Whether there is nothing new in it since somebody has asked for the text. */
  isSaved(): boolean;
  /** All that was said since the transcript began, as a text to save. */
  toText(
    locale: string,
    names?: ReadonlyMap<string, string>,
    myDisplayName?: string,
    fallbackName?: string,
  ): string;
}

/** Set by hand, to see in the log what comes through the room. */
const WATCH_CHANNEL_KEY = 'tavio:mirarElCanal';
const LOGGED_LENGTH = 220;
/** A segment arrives within seconds. A time further off comes from a clock that goes wrong. */
const CLOCK_TOLERANCE_MS = 3000;

const NOTHING_SAID: readonly TranscriptEntry[] = [];

/** What people say in a room, each segment with its translation. */
export function useRoomTranscript(
  room: Room | null,
  options: RoomTranscriptOptions,
): RoomTranscript {
  const { myLanguage, myUserId, enabled } = options;
  const latestOptions = useLatest(options);
  const [entries, setEntries] = useState(NOTHING_SAID);
  const shown = useRef(NOTHING_SAID);
  const all = useRef(new Map<string, { entry: TranscriptEntry; saidAtMs: number }>());
  const sequence = useRef(0);
  const savedUpTo = useRef(0);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another listener's transcript begins anew.
  useEffect(() => {
    all.current.clear();
    savedUpTo.current = sequence.current;
    shown.current = NOTHING_SAID;
    setEntries(NOTHING_SAID);
  }, [room, myLanguage, myUserId, enabled]);

  useEffect(() => {
    if (!room) return;
    logger.translation.log('[Transcript] Escuchando mensajes de datos');
    const stopListening = listenToRoom(room, {
      dataReceived(payload, sender, _kind, topic) {
        logChannel(payload, sender, topic);
        if (!latestOptions.current.enabled || !sender) return;
        const packet = readPacket(payload, sender, topic);
        if (!packet) return;
        sequence.current += 1;
        const before = shown.current;
        shown.current = mergeTranscriptPacket(before, packet, {
          ...latestOptions.current,
          sequence: sequence.current,
        });
        for (const entry of shown.current) {
          if (before.includes(entry)) continue;
          const { entry: first, saidAtMs = packet.saidAtMs } = all.current.get(entry.id) ?? {};
          const timestamp = first?.timestamp ?? packet.saidAt;
          all.current.set(entry.id, { entry: { ...entry, timestamp }, saidAtMs });
        }
        setEntries(shown.current);
      },
    });
    return () => {
      stopListening();
      logger.translation.log('[Transcript] Listener retirado');
    };
  }, [room, latestOptions]);

  const isSaved = useCallback(() => savedUpTo.current === sequence.current, []);
  const toText = useCallback<RoomTranscript['toText']>((locale, ...names) => {
    savedUpTo.current = sequence.current;
    const inOrder = [...all.current.values()].sort((one, other) => one.saidAtMs - other.saidAtMs);
    return transcriptToText(
      inOrder.map(({ entry }) => entry),
      locale,
      ...names,
    );
  }, []);

  return { entries, latest: entries.findLast(({ isMine }) => !isMine), isSaved, toText };
}

/** People may tell only what they say themselves; translations come from translators alone. */
function readPacket(
  payload: Uint8Array,
  sender: RemoteParticipant,
  topic: string | undefined,
): (TranscriptPacket & { saidAt: number; saidAtMs: number }) | null {
  const isTranslator = isTranslatorBot(sender.identity);
  if (!isTranslator && topic !== TRANSCRIPT_TOPIC) return null;
  const packet = parseTranscriptPacket(payload, isTranslator ? undefined : sender.identity);
  if (!packet) return null;
  const now = Date.now();
  const time = Date.parse(packet.timestamp ?? '') || now;
  // As near as it may be: what one clock tells stays in its order.
  const saidAt = Math.min(Math.max(time, now - CLOCK_TOLERANCE_MS), now + CLOCK_TOLERANCE_MS);
  const timestamp = saidAt === time ? packet.timestamp : undefined;
  // By a clock that nobody sets right meanwhile, which would put the words out of order.
  const times = { timestamp, saidAt, saidAtMs: performance.now() + saidAt - now };
  if (isTranslator) return { ...packet, ...times };
  if (packet.type !== 'original_transcript') return null;
  return { ...packet, ...times, display_name: readName(sender.name) ?? sender.identity };
}

function logChannel(payload: Uint8Array, sender?: RemoteParticipant, topic?: string): void {
  if (!storage.getItem(WATCH_CHANNEL_KEY)) return;
  const text = new TextDecoder().decode(payload).slice(0, LOGGED_LENGTH);
  logger.translation.log(
    `[Canal] de "${sender?.identity ?? '(nadie)'}" tema="${topic ?? '(ninguno)'}" ${payload.byteLength} bytes: ${text}`,
  );
}
