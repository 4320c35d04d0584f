import { useCallback, useEffect, useState } from 'react';
import { latestOnly, type PhoneCallSetup, type PhoneErrorCode, type PhoneNumbersApi } from '../api';

export interface CallSetupState {
  /** The last one that came, also when a newer question failed. */
  setup: PhoneCallSetup | null;
  failure: PhoneErrorCode | null;
  reload: () => void;
}

/** What the account may call with, and what it still needs. */
export function useCallSetup(api: PhoneNumbersApi): CallSetupState {
  const [setup, setSetup] = useState<PhoneCallSetup | null>(null);
  const [failure, setFailure] = useState<PhoneErrorCode | null>(null);
  const [newest] = useState(latestOnly);
  const reload = useCallback(async () => {
    const answer = await newest.run(api.getCallSetup);
    if (!answer.current) return;
    const { value } = answer;
    if (value.ok) setSetup(value.data);
    setFailure(value.ok ? null : value.error);
  }, [api, newest]);
  useEffect(() => {
    void reload();
    return newest.cancel;
  }, [reload, newest]);
  return { setup, failure, reload };
}
