import { useEffect, useMemo } from 'react';
import { logger } from '../../core/log';
import { callSocketService } from '../../core/sockets';

const SPEAKING_REPEAT_MS = 200;
const SPEAKING_STOP_DELAY_MS = 800;

/** Tells the other side when this person speaks; short pauses count as speaking. */
export function useSpeakingEmitter(callSessionId: string | null): (isSpeaking: boolean) => void {
  const emitter = useMemo(() => createSpeakingEmitter(callSessionId), [callSessionId]);
  useEffect(() => emitter.stop, [emitter]);
  return emitter.report;
}

function createSpeakingEmitter(callSessionId: string | null) {
  let last: { isSpeaking: boolean; atMs: number } | undefined;
  let stopTimer: ReturnType<typeof setTimeout> | undefined;

  const send = (isSpeaking: boolean) => {
    if (!callSessionId) return;
    last = { isSpeaking, atMs: Date.now() };
    callSocketService.emitUserSpeaking({ call_session_id: callSessionId, is_speaking: isSpeaking });
  };
  const stop = () => {
    clearTimeout(stopTimer);
    stopTimer = undefined;
  };
  return {
    report(isSpeaking: boolean) {
      if (isSpeaking) {
        stop();
        const wasJustSent = last?.isSpeaking && Date.now() - last.atMs < SPEAKING_REPEAT_MS;
        if (!wasJustSent) send(true);
        return;
      }
      // It is also told whenever somebody else begins or ends to speak.
      stopTimer ??= setTimeout(() => {
        stopTimer = undefined;
        if (!last?.isSpeaking) return;
        logger.call.debug('He dejado de hablar: avisando');
        send(false);
      }, SPEAKING_STOP_DELAY_MS);
    },
    stop,
  };
}
