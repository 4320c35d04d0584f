import { Ban } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { SettingsPage } from '../../core/SettingsPage';
import { Avatar, Button, Card, EmptyState, FailedState, Spinner, showAlert } from '../../core/ui';
import type { BlockedUser } from '../../people';
import { visibleUsername } from '../../people';
import { hasMoreBlocked, isBlockedListEmpty } from './blockedList';
import { useBlockedUsers } from './useBlockedUsers';
import './BlockedUsersScreen.css';

/** Those whom the user keeps away, each with the way back. */
export function BlockedUsersScreen() {
  const { t } = useTranslation();
  const { list, readOn, unblock } = useBlockedUsers();
  const { bloqueados, cargando, fallo } = list;
  return (
    <SettingsPage title={t('bloqueos.title')}>
      <p className="settings-page-text">{t('bloqueos.explain')}</p>
      {bloqueados.length > 0 && (
        <Card>
          {bloqueados.map((user) => (
            <BlockedRow
              key={user.userId}
              user={user}
              onUnblock={async () => {
                if (!(await unblock(user.userId))) showAlert(t('bloqueos.failed'));
              }}
            />
          ))}
        </Card>
      )}
      {cargando && <Spinner className="blocked-spinner" size={24} />}
      {!cargando && fallo && (
        <FailedState icon={<Ban size={28} />} onRetry={readOn}>
          {t('bloqueos.error')}
        </FailedState>
      )}
      {isBlockedListEmpty(list) && (
        <EmptyState icon={<Ban size={28} />}>{t('bloqueos.empty')}</EmptyState>
      )}
      {!cargando && !fallo && hasMoreBlocked(list) && (
        <Button variant="outline" onClick={readOn}>
          {t('bloqueos.more')}
        </Button>
      )}
    </SettingsPage>
  );
}

function BlockedRow({ user, onUnblock }: { user: BlockedUser; onUnblock: () => void }) {
  const { t } = useTranslation();
  const { userId, username, displayName, avatar } = user;
  const name = displayName || username;
  const handle = displayName && visibleUsername(username, userId);
  return (
    <div className="blocked-user">
      <Avatar aria-hidden src={avatar} fallback={name} />
      <div className="blocked-words">
        <p dir="auto">{name}</p>
        {handle && <p>@{handle}</p>}
      </div>
      <Button variant="outline" size="sm" aria-description={name} onClick={onUnblock}>
        {t('bloqueos.unblock')}
      </Button>
    </div>
  );
}
