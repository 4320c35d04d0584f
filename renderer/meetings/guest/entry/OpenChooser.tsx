import { AppWindow, Globe } from 'lucide-react';
import { type ReactNode, useEffect, useEffectEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { MEETINGS_DOWNLOAD_URL } from '../../../core/constants';
import { Checkbox } from '../../../core/ui';
import { GuestHeader } from '../GuestHeader';
import {
  type JoinLink,
  openDesktopApp,
  readClientPreference,
  saveClientPreference,
} from '../launch';
import './OpenChooser.css';

interface OpenChooserProps {
  joinLink: JoinLink;
  title: string;
  onBrowser(): void;
}

/** Here or in the application. Whether that is installed, no page can find out. */
export function OpenChooser({ joinLink, title, onBrowser }: OpenChooserProps) {
  const { t } = useTranslation();
  const [remembers, setRemembers] = useState(false);
  const [hasOpened, setHasOpened] = useState(false);
  const { joinCode, inviteToken } = joinLink;

  const openApp = () => {
    setHasOpened(true);
    openDesktopApp(joinCode, inviteToken);
  };
  const openRemembered = useEffectEvent(() => {
    if (readClientPreference() === 'app') openApp();
  });
  useEffect(() => openRemembered(), []);

  return (
    <main className="guest-page">
      <div className="guest-chooser">
        <GuestHeader title={title} />
        <p>{t('guest.open.question')}</p>
        <Option
          isFirst
          icon={<Globe size={22} />}
          label={t('guest.open.browser')}
          hint={t('guest.open.browserHint')}
          onClick={() => {
            if (remembers) saveClientPreference('browser');
            onBrowser();
          }}
        />
        <Option
          icon={<AppWindow size={22} />}
          label={t('guest.open.app')}
          hint={t('guest.open.appHint')}
          onClick={() => {
            if (remembers) saveClientPreference('app');
            openApp();
          }}
        />
        {hasOpened && (
          <p className="guest-chooser-missing" role="status">
            {t('guest.open.notOpening')} <span dir="ltr">{MEETINGS_DOWNLOAD_URL}</span>
          </p>
        )}
        <Checkbox checked={remembers} onChange={setRemembers}>
          {t('guest.open.remember')}
        </Checkbox>
      </div>
    </main>
  );
}

interface OptionProps {
  isFirst?: boolean;
  icon: ReactNode;
  label: string;
  hint: string;
  onClick(): void;
}

function Option({ isFirst = false, icon, label, hint, onClick }: OptionProps) {
  return (
    <button
      type="button"
      className={`guest-option ${isFirst ? 'guest-option-first' : ''}`}
      onClick={onClick}
    >
      {icon}
      <span>
        <strong>{label}</strong>
        <small>{hint}</small>
      </span>
    </button>
  );
}
