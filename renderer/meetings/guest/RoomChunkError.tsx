import { useTranslation } from 'react-i18next';
import { Button } from '../../core/ui';
import { reloadLaunchUrl } from './launch';

/** In place of a room that didn't load, or broke. */
export function RoomChunkError() {
  const { t } = useTranslation();
  return (
    <main className="guest-page">
      <div className="guest-unavailable" role="alert">
        <p>{t('guest.roomChunkFailed')}</p>
        <Button variant="primary" onClick={reloadLaunchUrl}>
          {t('guest.retry')}
        </Button>
      </div>
    </main>
  );
}
