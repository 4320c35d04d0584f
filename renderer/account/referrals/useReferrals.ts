import { useCallback, useEffect, useRef, useState } from 'react';
import { type ReferralCode, type ReferralList, referralsApi } from './referralsApi';

interface Answers {
  code?: ReferralCode;
  /** Nothing when it could not be read. */
  list?: ReferralList;
}

/** What the user earns with whom; nothing while it is being read. Of several reads the latest counts. */
export function useReferrals() {
  const [answers, setAnswers] = useState<Answers>();
  const latestRead = useRef(0);

  /** In the background: what is there stays until the answer comes. */
  const refresh = useCallback(async () => {
    latestRead.current += 1;
    const thisRead = latestRead.current;
    const [code, list] = await Promise.all([referralsApi.miCodigo(), referralsApi.misReferidos()]);
    if (thisRead === latestRead.current) setAnswers({ code, list });
  }, []);
  useEffect(() => {
    void refresh();
  }, [refresh]);

  const reload = () => {
    setAnswers(undefined);
    void refresh();
  };
  return { answers, refresh, reload };
}
