import { ExternalLink, MapPin } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { logger } from '../../core/log';
import { showAlert } from '../../core/ui';
import { openWebAddress } from '../previews';
import type { LocationMessageProps } from '../types';
import { isValidCoordinate, mapsPageUrl, staticMapUrl } from './places';
import { useImagenConTestigo } from './useImagenConTestigo';
import './LocationMessage.css';

/** A shared place. A press shows it on a map in the browser. */
export function LocationMessage({ latitude, longitude, onContextMenu }: LocationMessageProps) {
  const { t } = useTranslation();
  const isValid = isValidCoordinate({ latitude, longitude });
  const map = useImagenConTestigo(
    isValid ? staticMapUrl(latitude, longitude, { ancho: 600, alto: 300 }) : undefined,
  );

  const openMaps = () => {
    const address = mapsPageUrl({ latitude, longitude });
    logger.messaging.log('[LocationMessage] Abriendo mapa:', address);
    try {
      openWebAddress(address);
    } catch (error) {
      logger.messaging.error('[LocationMessage] Error abriendo mapa:', error);
      showAlert(t('common.errorOpeningMap'));
    }
  };

  return (
    <button type="button" className="location" onClick={openMaps} onContextMenu={onContextMenu}>
      <span className="location-map">
        {map && <img src={map} alt="" draggable={false} />}
        <MapPin size={28} />
      </span>
      <span className="location-words">
        {isValid && <span>{`${latitude.toFixed(6)}, ${longitude.toFixed(6)}`}</span>}
        <span className="location-link">
          {t('locationMessage.openInMaps')}
          <ExternalLink size={13} />
        </span>
      </span>
    </button>
  );
}
