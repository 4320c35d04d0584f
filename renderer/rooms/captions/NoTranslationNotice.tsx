import { TriangleAlert } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Button } from '../../core/ui';
import './NoTranslationNotice.css';

interface NoTranslationNoticeProps {
  nombres: readonly string[];
  onDismiss(): void;
}

/** Why a person's own voice is heard in a room that translates. */
export function NoTranslationNotice({ nombres, onDismiss }: NoTranslationNoticeProps) {
  const { t } = useTranslation();
  if (nombres.length === 0) return null;
  return (
    <div className="no-translation-notice" role="status">
      <TriangleAlert size={18} />
      <div>
        <p className="no-translation-notice-title">
          {t('call.noTranslation.title', { count: nombres.length, names: nombres.join(', ') })}
        </p>
        <p>{t('call.noTranslation.explain')}</p>
      </div>
      <Button size="sm" onClick={onDismiss}>
        {t('call.noTranslation.dismiss')}
      </Button>
    </div>
  );
}
