import { TriangleAlert } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { useServerConnectionLost } from './useServerConnectionLost';
import './ConnectionBanner.css';

/** Says why nothing arrives. */
export function ConnectionBanner() {
  const { t } = useTranslation();
  const isLost = useServerConnectionLost();
  if (!isLost) return null;
  return (
    <div role="status" className="connection-banner">
      <TriangleAlert size={16} />
      <span>{t('errors.sinConexionConElServidor')}</span>
    </div>
  );
}
