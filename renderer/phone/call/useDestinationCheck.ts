import { useEffect, useState } from 'react';
import { latestOnly } from '../../core/answers';
import type { DestinationVerdict, PhoneNumbersApi } from '../api';

const CHECK_DELAY_MS = 400;

interface Question {
  to: string;
  /** A new one asks again. */
  freshness: number;
  callerNumber: string | null;
}

export interface DestinationCheckState {
  /** Null also when the service could not say: then the call itself is tried. */
  destination: DestinationVerdict | null;
  checking: boolean;
}

/** Asks whether a number may be called, once the person has stopped typing. */
export function useDestinationCheck(
  api: PhoneNumbersApi,
  to: string | null,
  enabled: boolean,
  freshness = 0,
  callerNumber: string | null = null,
): DestinationCheckState {
  const [kept, setKept] = useState<(Question & { verdict: DestinationVerdict | null }) | null>(
    null,
  );
  const [newest] = useState(latestOnly);
  useEffect(() => {
    if (!to || !enabled) return;
    const timer = setTimeout(async () => {
      const answer = await newest.run(() => api.checkDestination(to, callerNumber ?? undefined));
      if (!answer.current) return;
      const verdict = answer.value.ok ? answer.value.data : null;
      setKept({ to, freshness, callerNumber, verdict });
    }, CHECK_DELAY_MS);
    return () => {
      clearTimeout(timer);
      newest.cancel();
    };
  }, [api, newest, to, enabled, freshness, callerNumber]);
  const isAnswered =
    kept?.to === to && kept.freshness === freshness && kept.callerNumber === callerNumber;
  return {
    destination: isAnswered ? kept.verdict : null,
    checking: Boolean(to) && enabled && !isAnswered,
  };
}
