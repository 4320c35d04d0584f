import { useEffect, useState } from 'react';
import { logger } from '../../core/log';
import { MeetingsService } from '../../store';

interface SpokenLanguage {
  meetingId: string | undefined;
  language: string;
  voice: string | undefined;
  /** While nobody is translated, nobody needs to know. */
  isTranslating: boolean;
  /** Each new number tells it again. */
  reconnections: number;
}

/** Tells the translator what the person speaks, and with which voice to speak for them. */
export function useDeclareSpokenLanguage(spoken: SpokenLanguage): { failed: boolean } {
  const { meetingId, language, voice, isTranslating, reconnections } = spoken;
  const [failed, setFailed] = useState(false);

  // biome-ignore lint/correctness/useExhaustiveDependencies: after a loss the room may have a new translator
  useEffect(() => {
    if (!meetingId || !language || !isTranslating) return;
    let isLatest = true;
    void declare(meetingId, language, voice).then((isHeard) => {
      if (isLatest) setFailed(!isHeard);
    });
    return () => {
      isLatest = false;
    };
  }, [meetingId, language, voice, isTranslating, reconnections]);

  return { failed };
}

async function declare(id: string, language: string, voice: string | undefined): Promise<boolean> {
  const about = `'${language}' (voz: ${voice || 'sin definir'})`;
  logger.call.log(`🗣️ [MeetingRoom] Declarando que hablo ${about}`);
  try {
    const answer = await MeetingsService.getInstance().declareLanguage(id, language, voice);
    if (!answer.success) {
      logger.call.warn('[MeetingRoom] El servidor no aceptó el idioma:', answer.error);
    }
    return answer.success;
  } catch (error) {
    logger.call.warn('[MeetingRoom] No se pudo declarar el idioma:', error);
    return false;
  }
}
