import { useEffect, useRef, useState } from 'react';
import { logger } from '../../../core/log';
import { declareGuestLanguage } from '../api';

interface SpokenByGuest {
  meetingId: string;
  guestJwt: string | undefined;
  spokenLanguage: string;
  voiceGender: string | undefined;
  /** While nobody is translated, nobody needs to know. */
  translationActive: boolean;
  /** Each new number tells it again: after a loss the room may have a new translator. */
  reconnections: number;
}

/** Tells the translator what the guest speaks, and with which voice to speak for them. */
export function useDeclareLanguage(spoken: SpokenByGuest): { failed: boolean } {
  const { meetingId, guestJwt, spokenLanguage, voiceGender = '' } = spoken;
  const { translationActive, reconnections } = spoken;
  const [failed, setFailed] = useState(false);
  const declared = useRef<string>(undefined);

  useEffect(() => {
    if (!guestJwt || !spokenLanguage || !translationActive) {
      declared.current = undefined;
      return;
    }
    const key = `${spokenLanguage}:${voiceGender}:${reconnections}`;
    if (declared.current === key) return;
    declared.current = key;
    logger.general.log(`[Invitado] Declarando que hablo '${spokenLanguage}'`);
    const voice = voiceGender || undefined;
    void declareGuestLanguage(meetingId, spokenLanguage, guestJwt, voice).then((answer) => {
      if (declared.current !== key) return;
      if (answer.success) return setFailed(false);
      // The next change of anything tries again, also a new pass.
      declared.current = undefined;
      if (answer.error === 'IN_LOBBY') return;
      logger.general.warn('[Invitado] El servidor no aceptó el idioma:', answer.error);
      setFailed(true);
    });
  }, [meetingId, guestJwt, spokenLanguage, voiceGender, translationActive, reconnections]);

  return { failed };
}
