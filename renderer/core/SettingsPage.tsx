import { ArrowLeft, X } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { useNavigate } from 'react-router';
import { IconButton } from './ui';
import './SettingsPage.css';

interface SettingsPageProps {
  /** With a way back before it. The account screen, which the sidebar opens, has neither. */
  title?: string;
  /** The way back loses what was typed, and is called so. */
  isClosable?: boolean;
  /** Stays in sight at the end of the title's line. */
  action?: ReactNode;
  children: ReactNode;
}

/** One column of cards. */
export function SettingsPage({ title, isClosable, action, children }: SettingsPageProps) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  return (
    <div className="settings-page">
      {title && (
        <header className="settings-page-header">
          <IconButton
            label={t(isClosable ? 'common.close' : 'common.back')}
            onClick={() => navigate(-1)}
          >
            {isClosable ? <X size={20} /> : <ArrowLeft size={20} />}
          </IconButton>
          <h1>{title}</h1>
          {action}
        </header>
      )}
      {children}
    </div>
  );
}
