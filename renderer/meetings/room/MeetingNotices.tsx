import { TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { classNames } from '../../core/ui';
import { LobbyPanel } from './LobbyPanel';
import type { Lobby } from './useLobby';
import type { MeetingRoomEvents } from './useMeetingRoomEvents';
import './MeetingNotices.css';

interface MeetingNoticesProps {
  told: MeetingRoomEvents;
  declaration: { failed: boolean };
  lobby: Lobby;
}

/** What the people of a meeting must know, over its room. */
export function MeetingNotices({ told, declaration, lobby }: MeetingNoticesProps) {
  const { t } = useTranslation();
  return (
    <>
      {declaration.failed && <Notice kind="error">{t('meetings.room.declareFailed')}</Notice>}
      {told.unsupportedLanguages.length > 0 && (
        <Notice kind="warning">{t('meetings.room.unsupportedLanguage')}</Notice>
      )}
      {told.translationFailures.length > 0 && (
        <Notice kind="error">{t('meetings.room.translationFailed')}</Notice>
      )}
      <LobbyPanel
        waiting={lobby.waiting}
        deciding={lobby.deciding}
        lastError={lobby.lastError}
        onDismissError={lobby.dismissError}
        onAdmit={lobby.admit}
        onDeny={lobby.deny}
      />
    </>
  );
}

function Notice({ kind, children }: { kind: 'warning' | 'error'; children: ReactNode }) {
  return (
    <p role="status" className={classNames('meeting-notice', `meeting-notice-${kind}`)}>
      <TriangleAlert size={16} />
      {children}
    </p>
  );
}
