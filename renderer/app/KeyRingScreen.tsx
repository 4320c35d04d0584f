import { KeyRound } from 'lucide-react';
import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { isWindowActive } from '../core/helpers';
import { showNotification, withdrawNotice } from '../core/notices';
import { askForKeyRing, type KeyRingTrouble, leaveKeyRingShut } from '../core/session';
import { Button } from '../core/ui';
import './KeyRingScreen.css';

const NOTICE = 'key ring';

/** Without the desktop's key ring the session can't be read. It isn't lost, and the person learns why. */
export function KeyRingScreen({ phase }: { phase: 'asking' | KeyRingTrouble }) {
  const { t } = useTranslation();
  const isAsking = phase === 'asking';
  const isMissing = phase === 'missing';
  const body = t(isMissing ? 'keyRing.missing' : 'keyRing.body');
  // After a start at login the window is in the tray, and no message comes.
  useEffect(() => {
    if (isAsking || isWindowActive()) return;
    void showNotification({ title: t('keyRing.title'), body, about: NOTICE });
    return () => void withdrawNotice(NOTICE);
  }, [isAsking, body, t]);
  return (
    <main className="key-ring-screen">
      <KeyRound size={28} />
      <h1>{t('keyRing.title')}</h1>
      <p>{body}</p>
      <div>
        {!isMissing && (
          <Button variant="primary" onClick={askForKeyRing} isLoading={isAsking}>
            {t('keyRing.askAgain')}
          </Button>
        )}
        <Button variant="outline" onClick={leaveKeyRingShut}>
          {t('keyRing.signInAnew')}
        </Button>
      </div>
      {!isMissing && <p className="key-ring-hint">{t('keyRing.hint')}</p>}
    </main>
  );
}
