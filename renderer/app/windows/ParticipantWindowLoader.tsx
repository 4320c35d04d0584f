import { type ComponentType, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { loadParticipantWindow } from '../../calls';
import { logger } from '../../core/log';
import { Spinner } from '../../core/ui';
import { WindowProviders } from './WindowProviders';
import './ParticipantWindowLoader.css';

type Loading =
  { state: 'loading' } | { state: 'loaded'; Screen: ComponentType } | { state: 'failed' };

/** The root of both hidden windows of an in-person translation. */
export function ParticipantWindowLoader() {
  const { t } = useTranslation();
  const [loading, setLoading] = useState<Loading>({ state: 'loading' });

  useEffect(() => {
    loadParticipantWindow().then(
      ({ ParticipantWindow }) => setLoading({ state: 'loaded', Screen: ParticipantWindow }),
      (error) => {
        logger.general.error('[ParticipantWindow] No se pudo cargar la pantalla:', error);
        setLoading({ state: 'failed' });
      },
    );
  }, []);

  if (loading.state !== 'loaded') {
    return (
      <div className="participant-window">
        {loading.state === 'loading' ? <Spinner size={48} /> : <p>{t('common.error')}</p>}
      </div>
    );
  }
  return (
    <WindowProviders>
      <loading.Screen />
    </WindowProviders>
  );
}
