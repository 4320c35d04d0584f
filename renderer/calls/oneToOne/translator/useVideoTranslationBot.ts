import { useEffect } from 'react';
import { addListeners, type CallEvents, callSocketService } from '../../../core/sockets';
import { useTranslationBotWait } from './useTranslationBotWait';

/** The same for a video call, which does not go on without the translator that it was promised. */
export function useVideoTranslationBot(
  callSessionId: string | null,
  translationEnabled: boolean,
  isBotInRoom: () => boolean,
) {
  const wait = useTranslationBotWait(callSessionId, isBotInRoom);
  const { translator, translationStatus, setTranslator, clearTranslationTimers } = wait;

  useEffect(() => {
    if (!translationEnabled || !callSessionId) return;
    return addListeners<CallEvents>(callSocketService, {
      translation_bot_error({ call_session_id }) {
        if (call_session_id !== callSessionId) return;
        clearTranslationTimers();
        setTranslator({ state: 'failed' });
      },
    });
  }, [callSessionId, translationEnabled, setTranslator, clearTranslationTimers]);

  const hasFailed = translator === 'missing' || translator === 'failed';
  return { ...wait, botError: hasFailed ? translationStatus : null };
}
