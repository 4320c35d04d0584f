import { useState } from 'react';
import { logger } from '../../../core/log';
import type { GuestTranslation } from '../../captions';

/** The guests of a room as their panels show them, with the way to say what they speak. */
export function useGuestAnswers(translation: GuestTranslation) {
  const { askAbout, guests, turnedOff, cameBack, refused } = translation;
  const [busy, setBusy] = useState(false);
  const [lastAnswer, setLastAnswer] = useState<string>();

  const answer = async (id: string, language: string, name: string) => {
    setBusy(true);
    try {
      if (await translation.answerFor(id, language, name)) setLastAnswer(language);
    } catch (error) {
      logger.call.warn('[Invitados] La respuesta no salió:', error);
    }
    setBusy(false);
  };

  return {
    speakers: askAbout,
    list: guests,
    turnedOff,
    cameBack,
    refused,
    busy,
    lastAnswer,
    onAnswer: answer,
    onDismiss: translation.dismiss,
  };
}
