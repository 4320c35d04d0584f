import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';

/** Nobody counts the first moments. */
const SILENT_SECONDS = 30;

/** For how long the guest has waited. */
export function WaitTimer() {
  const { t } = useTranslation();
  const [since] = useState(() => performance.now());
  const [seconds, setSeconds] = useState(0);
  useEffect(() => {
    // The engine skips ticks of a hidden page, so the clock counts and not they.
    const tick = () => setSeconds(Math.floor((performance.now() - since) / 1000));
    const timer = setInterval(tick, 1000);
    return () => clearInterval(timer);
  }, [since]);
  if (seconds < SILENT_SECONDS) return null;
  const count = Math.floor(seconds / 60);
  return count === 0 ? t('guest.lobbyWaitingSeconds') : t('guest.lobbyWaitingMinutes', { count });
}
