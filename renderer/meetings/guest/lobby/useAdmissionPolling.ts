import { useEffect, useEffectEvent, useRef } from 'react';
import { pollGuestToken } from '../api';
import { ADMISSION_POLL_INTERVAL_MS, type PollVerdict, pollForAdmission } from './admissionPolling';

interface AdmissionPollingOptions {
  waiting: boolean;
  joinCode: string;
  guestJwt: string | undefined;
  spokenLanguage: string;
  listenLanguage: string;
  socketConnected: boolean;
  onAnswer(verdict: PollVerdict): void;
  onStruggling(error: string): void;
  intervalMs?: number;
}

/** Finds out about the admission also when the socket doesn't tell. */
export function useAdmissionPolling(options: AdmissionPollingOptions): void {
  const { waiting, joinCode, socketConnected } = options;
  const { intervalMs = ADMISSION_POLL_INTERVAL_MS } = options;
  const polling = useRef<ReturnType<typeof pollForAdmission>>(undefined);
  const onAnswer = useEffectEvent(options.onAnswer);
  const onStruggling = useEffectEvent(options.onStruggling);
  /** A pass that was renewed meanwhile counts from the next question on. */
  const ask = useEffectEvent(() => {
    const { guestJwt, spokenLanguage, listenLanguage } = options;
    if (!guestJwt || !spokenLanguage) return null;
    return pollGuestToken({
      joinCode,
      spokenLanguage,
      listenLanguage: listenLanguage || spokenLanguage,
      guestJwt,
    });
  });

  useEffect(() => {
    if (!waiting || !joinCode) return;
    const own = pollForAdmission({
      ask: () => ask(),
      onAnswer: (verdict) => onAnswer(verdict),
      onStruggling: (error) => onStruggling(error),
      intervalMs,
    });
    polling.current = own;
    // The engine lets the timers of hidden pages run late.
    const look = () => {
      if (document.visibilityState === 'visible') void own.pollNow();
    };
    document.addEventListener('visibilitychange', look);
    return () => {
      document.removeEventListener('visibilitychange', look);
      own.stop();
    };
  }, [waiting, joinCode, intervalMs]);

  useEffect(() => {
    if (socketConnected) void polling.current?.pollNow();
  }, [socketConnected]);
}
