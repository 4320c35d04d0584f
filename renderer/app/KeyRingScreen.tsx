import { KeyRound } from 'lucide-react';
import { useEffect } from 'react';
import { useTranslation } from 'react-i18next';
import { isWindowActive } from '../core/helpers';
import { showNotification } from '../core/notices';
import { askForKeyRing, leaveKeyRingShut } from '../core/session';
import { Button } from '../core/ui';
import './KeyRingScreen.css';

/** Without the desktop's key ring the session can't be read. It isn't lost, and the person learns why. */
export function KeyRingScreen({ isAsking }: { isAsking: boolean }) {
  const { t } = useTranslation();
  const isShut = !isAsking;
  // After a start at login the window is in the tray, and no message comes.
  useEffect(() => {
    if (!isShut || isWindowActive()) return;
    void showNotification({ title: t('keyRing.title'), body: t('keyRing.body') });
  }, [isShut, t]);
  return (
    <main className="key-ring-screen">
      <KeyRound size={28} />
      <h1>{t('keyRing.title')}</h1>
      <p>{t('keyRing.body')}</p>
      <div>
        <Button variant="primary" onClick={askForKeyRing} isLoading={isAsking}>
          {t('keyRing.askAgain')}
        </Button>
        <Button variant="outline" onClick={leaveKeyRingShut}>
          {t('keyRing.signInAnew')}
        </Button>
      </div>
      <p className="key-ring-hint">{t('keyRing.hint')}</p>
    </main>
  );
}
