import { X } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { IconButton } from '../../core/ui';
import './ComposerBanner.css';

export interface ComposerBannerProps {
  icon: ReactNode;
  title: ReactNode;
  text: string;
  onCancel(): void;
}

/** What the text in the composer answers or corrects. */
export function ComposerBanner({ icon, title, text, onCancel }: ComposerBannerProps) {
  const { t } = useTranslation();
  return (
    <div className="composer-banner">
      {icon}
      <div>
        <p className="composer-banner-title">{title}</p>
        <p className="composer-banner-text" dir="auto">
          {text}
        </p>
      </div>
      <IconButton label={t('common.cancel')} onClick={onCancel}>
        <X size={16} />
      </IconButton>
    </div>
  );
}
