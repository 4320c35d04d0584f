/*
 * Draws the small back button of the own-numbers screens; where it leads, and when it is locked,
 * is up to the caller.
 */
import { ArrowLeft } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { Button } from '../../core/ui';

export function BackButton({ onClick, disabled }: { onClick: () => void; disabled?: boolean }) {
  const { t } = useTranslation();
  return (
    <Button
      variant="ghost"
      size="sm"
      className="own-numbers-back"
      disabled={disabled}
      onClick={onClick}
    >
      <ArrowLeft size={16} />
      {t('phoneNumbers.back')}
    </Button>
  );
}
