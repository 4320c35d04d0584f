import { ArrowLeft } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { useNavigate } from 'react-router';
import { IconButton } from '../../core/ui';
import './SettingsPage.css';

export interface SettingsPageProps {
  /** With a way back before it. The account screen, which the sidebar opens, has neither. */
  title?: string;
  children: ReactNode;
}

/** One column of cards. */
export function SettingsPage({ title, children }: SettingsPageProps) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  return (
    <div className="settings-page">
      {title && (
        <header className="settings-page-header">
          <IconButton label={t('common.back')} onClick={() => navigate(-1)}>
            <ArrowLeft size={20} />
          </IconButton>
          <h1>{title}</h1>
        </header>
      )}
      {children}
    </div>
  );
}
