/*
 * Puts the cards of the account settings on one page, mostly by placing components that keep their
 * own state. The rows for translation and referrals only navigate elsewhere. The parts defined
 * here are the switch for starting at login, the sign-out button and the version label. Two of
 * them depend on where the program runs: the switch is left out where autostart isn't available,
 * and the version is asked for only on the desktop.
 */
import { Gift, Languages, LogOut, Power } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useNavigate } from 'react-router';
import { desktopApi, hasDesktop } from '../../core/desktop';
import { logger } from '../../core/log';
import { SettingsPage } from '../../core/SettingsPage';
import { AuthStore } from '../../core/session';
import { Button, Card, ConfirmDialog, SettingRow, Switch } from '../../core/ui';
import { hasRecordingsToLose } from '../neededFromAbove';
import { AccountDeletionPanel } from './AccountDeletionPanel';
import { AppearanceCard } from './AppearanceCard';
import { AppLanguageCard } from './AppLanguageCard';
import { OriginalVoiceCard } from './OriginalVoiceCard';
import { PrivacyCard } from './PrivacyCard';
import { ProfileCard } from './ProfileCard';
import { useAutostart } from './useAutostart';
import './AccountScreen.css';

/** Everything that people set about themselves. */
export function AccountScreen() {
  const { t } = useTranslation();
  const navigate = useNavigate();
  return (
    <SettingsPage>
      <ProfileCard />
      <StartAtLoginCard />
      <OriginalVoiceCard heading={t('settings.originalVoice.title')} />
      <div className="account-group">
        <Card heading={t('account.sections.messageTranslation')}>
          <SettingRow
            icon={<Languages size={18} />}
            label={t('account.sections.messageTranslation')}
            onClick={() => navigate('/account/translation')}
          />
        </Card>
        <Card>
          <SettingRow
            icon={<Gift size={18} />}
            label={t('referrals.title')}
            onClick={() => navigate('/account/referrals')}
          />
        </Card>
      </div>
      <div className="account-group">
        <AppLanguageCard />
        <AccountDeletionPanel />
      </div>
      <PrivacyCard />
      <AppearanceCard />
      <SignOutButton />
      <AppVersionLabel />
    </SettingsPage>
  );
}

/** Only where the system can do it. */
function StartAtLoginCard() {
  const { t } = useTranslation();
  const { available, enabled, needsApproval, asking, set } = useAutostart();
  // This must stay below the hooks, which React needs to be called in the same order on each
  // render.
  if (!available) return null;
  const description = (
    <>
      {t('settings.startup.description')}
      {needsApproval && (
        <span className="account-approval">{t('settings.startup.needsApproval')}</span>
      )}
    </>
  );
  return (
    <Card>
      <SettingRow
        icon={<Power size={18} />}
        label={t('settings.startup.enable')}
        description={description}
        control={
          <Switch
            label={t('settings.startup.enable')}
            checked={enabled}
            disabled={asking}
            onChange={() => set(!enabled)}
          />
        }
      />
    </Card>
  );
}

function SignOutButton() {
  const { t } = useTranslation();
  const navigate = useNavigate();
  // The button follows the loading state of the store, so it is also disabled while the store is
  // busy for another reason.
  const isBusy = AuthStore((state) => state.isLoading);
  const [isAsking, setAsking] = useState(false);
  const press = async () => {
    // The dialog appears only when signing out would cost recordings; otherwise one press is
    // enough. Confirming the dialog calls the same signOut.
    if (await hasRecordingsToLose()) setAsking(true);
    else await signOut();
  };
  const signOut = async () => {
    // The dialog closes before the logout begins, so it can't be confirmed a second time during
    // the wait. Without a dialog this changes nothing.
    setAsking(false);
    logger.auth.log('Logout button pressed');
    try {
      // The login screen is opened only after the logout has finished. If the logout throws, the
      // error is logged and the person stays on this screen.
      await AuthStore.getState().logout();
      navigate('/login');
      logger.auth.log('Logout completed');
    } catch (error) {
      logger.auth.error('Error during logout:', error);
    }
  };
  return (
    <>
      <Button variant="outline" disabled={isBusy} onClick={press}>
        <LogOut size={16} /> {t('account.sections.logout')}
      </Button>
      <ConfirmDialog
        visible={isAsking}
        type="error"
        title={t('account.sections.logout')}
        message={t('actas.list.deleteBody')}
        confirmText={t('account.sections.logout')}
        onConfirm={signOut}
        onCancel={() => setAsking(false)}
      />
    </>
  );
}

function AppVersionLabel() {
  const [version, setVersion] = useState('');
  useEffect(() => {
    if (!hasDesktop()) return;
    // A failure is swallowed on purpose of the empty handler: the version is a mere extra, and
    // without it the label just doesn't appear.
    desktopApi.updater.getVersion().then(setVersion, () => {});
  }, []);
  return version && <p className="account-version">v{version}</p>;
}
