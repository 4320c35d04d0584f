import type { TFunction } from 'i18next';
import { useCallback, useEffect, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { TRANSLATION_BOT_TIMEOUT } from '../../../core/constants';
import { logger } from '../../../core/log';
import { addListeners, type CallEvents, callSocketService } from '../../../core/sockets';
import { isSameSession } from '../callStore';
import { translationBotService } from './translationBotService';

type Translator =
  | { state: 'unasked' }
  | { state: 'awaited'; secondsLeft?: number }
  | { state: 'active' }
  /** Did not come in time, or failed before. */
  | { state: 'missing' }
  | { state: 'failed' };

const ACTIVE: Translator = { state: 'active' };

/** Waits for the call's translator and says in words how far it is. The call goes on without it. */
export function useTranslationBotWait(
  callSessionId: string | null,
  /** For where the room tells more than the service. */
  isBotInRoom: () => boolean = () => false,
) {
  const { t } = useTranslation();
  const [told, setTranslator] = useState<Translator>({ state: 'unasked' });
  // One that comes late may be heard without having been announced.
  const translator: Translator = told.state === 'missing' && isBotInRoom() ? ACTIVE : told;
  const countdownIntervalRef = useRef<ReturnType<typeof setInterval>>(undefined);

  const clearTranslationTimers = useCallback(() => clearInterval(countdownIntervalRef.current), []);
  useEffect(() => clearTranslationTimers, [clearTranslationTimers]);

  useEffect(() => {
    if (!callSessionId) return;
    return addListeners<CallEvents>(callSocketService, {
      // Also one that comes after everybody has given it up.
      translation_bot_ready(event) {
        if (!isSameSession(event.call_session_id, callSessionId)) return;
        clearTranslationTimers();
        setTranslator(ACTIVE);
      },
    });
  }, [callSessionId, clearTranslationTimers]);

  const startWaitingForTranslationBot = async () => {
    if (!callSessionId) {
      logger.translation.error('No callSessionId - no se puede esperar bot');
      return;
    }
    setTranslator({ state: 'awaited' });
    clearTranslationTimers();
    let secondsLeft = TRANSLATION_BOT_TIMEOUT / 1000;
    countdownIntervalRef.current = setInterval(() => {
      secondsLeft -= 1;
      if (secondsLeft > 0) setTranslator({ state: 'awaited', secondsLeft });
      else clearTranslationTimers();
    }, 1000);
    try {
      await translationBotService.waitForBot(callSessionId);
      setTranslator(ACTIVE);
    } catch (error) {
      logger.translation.warn('La llamada sigue sin traductor:', error);
      setTranslator({ state: 'missing' });
    }
    clearTranslationTimers();
  };

  return {
    translator: translator.state,
    setTranslator,
    waitingForBot: translator.state === 'awaited',
    translationStatus: describe(translator, t),
    startWaitingForTranslationBot,
    clearTranslationTimers,
  };
}

function describe(translator: Translator, t: TFunction): string {
  switch (translator.state) {
    case 'unasked':
      return '';
    case 'awaited': {
      const { secondsLeft } = translator;
      return t('call.waitingTranslation') + (secondsLeft ? ` (${secondsLeft}s)` : '');
    }
    case 'active':
      return t('call.translationActive');
    case 'missing':
      return t('call.errorBotNotAvailable');
    case 'failed':
      return t('call.errorBotFailed');
  }
}
