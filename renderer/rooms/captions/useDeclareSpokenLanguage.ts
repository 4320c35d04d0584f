import { useEffect, useEffectEvent, useState } from 'react';
import { wait } from '../../core/helpers';
import { logger } from '../../core/log';
import type { MeetingsAdapter } from '../../core/meetings';
import { wish } from '../../core/net';

const REPEAT_AFTER_MS = 15_000;

interface SpokenLanguage {
  /** Absent as long as there is nobody to tell. */
  meetingId: string | undefined;
  language: string;
  voice: string | undefined;
  /** While nobody is translated, nobody needs to know. */
  isTranslating: boolean;
  /** Each new number tells it again: after a loss the room may have a new translator. */
  reconnections: number;
  declare: MeetingsAdapter['declareLanguage'];
}

/**
 * Tells the translator what the person speaks, and with which voice to speak for them, until it has
 * heard. It has failed when it was refused, or has gone unanswered several times.
 */
export function useDeclareSpokenLanguage(spoken: SpokenLanguage): { failed: boolean } {
  const { meetingId, language, voice, isTranslating, reconnections } = spoken;
  const [failed, setFailed] = useState(false);
  const declare = useEffectEvent(spoken.declare);

  // biome-ignore lint/correctness/useExhaustiveDependencies: see `reconnections`
  useEffect(() => {
    if (!meetingId || !language || !isTranslating) return setFailed(false);
    const newer = new AbortController();
    const declareUntilHeard = async () => {
      while (!newer.signal.aborted) {
        logger.call.log(
          `🗣️ [Sala] Declarando que hablo '${language}' (voz: ${voice || 'sin definir'})`,
        );
        const answer = await wish('spoken language', (options) =>
          declare(meetingId, language, voice, options),
        );
        if (!answer || newer.signal.aborted) return;
        // Who waits at the door is heard by nobody yet.
        setFailed(!answer.success && answer.error !== 'IN_LOBBY');
        if (answer.success) return;
        logger.call.warn('[Sala] El servidor no aceptó el idioma:', answer.error);
        await wait(REPEAT_AFTER_MS, newer.signal);
      }
    };
    void declareUntilHeard();
    return () => newer.abort();
  }, [meetingId, language, voice, isTranslating, reconnections]);

  return { failed };
}
