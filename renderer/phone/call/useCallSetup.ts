/*
 * Keeps the account's call setup in React state, asked for on mount and again whenever the
 * messaging socket connects. Each question goes through one latestOnly runner, so only an answer
 * that is still current reaches the state. Leaving the screen drops the listener and cancels the
 * question under way.
 */
import { useCallback, useEffect, useState } from 'react';
import { latestOnly } from '../../core/answers';
import { addListeners, messagingSocketService } from '../../core/sockets';
import type { PhoneCallSetup, PhoneErrorCode, PhoneNumbersApi } from '../api';

export interface CallSetupState {
  /** The last one that came, also when a newer question failed. */
  setup: PhoneCallSetup | null;
  failure: PhoneErrorCode | null;
  isLoading: boolean;
  reload: () => void;
}

/** What the account may call with, and what it still needs. */
export function useCallSetup(api: PhoneNumbersApi): CallSetupState {
  const [setup, setSetup] = useState<PhoneCallSetup | null>(null);
  const [failure, setFailure] = useState<PhoneErrorCode | null>(null);
  const [isLoading, setIsLoading] = useState(true);
  const [newest] = useState(latestOnly);
  const reload = useCallback(async () => {
    setIsLoading(true);
    const answer = await newest.run(api.getCallSetup);
    // An outdated answer changes nothing, not even isLoading: the newer question that replaced it
    // is still out and will clear the flag itself.
    if (!answer.current) return;
    setIsLoading(false);
    const { value } = answer;
    if (value.ok) setSetup(value.data);
    setFailure(value.ok ? null : value.error);
  }, [api, newest]);
  useEffect(() => {
    void reload();
    const stopListening = addListeners(messagingSocketService, { connect: reload });
    return () => {
      stopListening();
      newest.cancel();
    };
  }, [reload, newest]);
  return { setup, failure, isLoading, reload };
}
