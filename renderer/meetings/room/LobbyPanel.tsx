import type { ParseKeys } from 'i18next';
import { X } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { isolateText } from '../../core/language';
import type { LobbyEntry } from '../../core/meetings';
import { Button, IconButton } from '../../core/ui';
import { DeniedPersonRow, LobbyPersonRow } from './LobbyRows';
import type { LobbyError } from './lobbyWatcher';
import { useStandingRows } from './useStandingRows';
import './LobbyPanel.css';

interface LobbyPanelProps {
  waiting: LobbyEntry[];
  /** By identity. */
  deciding: string[];
  lastError: LobbyError | null;
  onDismissError(): void;
  onAdmit(identity: string): void;
  onDeny(identity: string): void;
  onTakeBack(identity: string): void;
}

const ERRORS = new Map<string, ParseKeys>([
  ['NO_SOCKET', 'meetings.lobby.noSocket'],
  ['NOT_WAITING', 'meetings.lobby.notWaiting'],
]);

/** Those who wait in front of the meeting, over its room. */
export function LobbyPanel(props: LobbyPanelProps) {
  const { waiting, deciding, lastError, onAdmit, onDeny, onTakeBack } = props;
  const { t } = useTranslation();
  /** By identity. The service doesn't know yet: who is denied by mistake never learns of it. */
  const [denied, setDenied] = useState<string[]>([]);
  const isListed = (identity: string) =>
    waiting.some(({ participantIdentity }) => participantIdentity === identity);
  // Who gave up waiting, and comes back, waits anew.
  if (!denied.every(isListed)) setDenied(denied.filter(isListed));

  const isDenied = ({ participantIdentity }: LobbyEntry) => denied.includes(participantIdentity);
  const shown = waiting.filter((person) => !isDenied(person));
  const rows = useStandingRows(shown.map(({ participantIdentity }) => participantIdentity));
  if (waiting.length === 0 && !lastError) return null;

  const errorKey = lastError && (ERRORS.get(lastError.code) ?? 'meetings.lobby.decideFailed');
  return (
    <section className="lobby-panel" role="status" onClickCapture={rows.notePress}>
      <header>
        <h2>{t('meetings.lobby.title', { count: shown.length })}</h2>
        {shown.length > 1 && (
          <Button
            size="sm"
            variant="outline"
            onClick={() => {
              for (const { participantIdentity: identity } of shown) {
                if (rows.hasStood(identity)) onAdmit(identity);
              }
            }}
          >
            {t('meetings.lobby.admitAll')}
          </Button>
        )}
      </header>
      {errorKey && (
        <p className="lobby-error">
          {t(errorKey, { name: isolateText(lastError.displayName) })}
          <IconButton label={t('common.close')} onClick={props.onDismissError}>
            <X size={16} />
          </IconButton>
        </p>
      )}
      <ul ref={rows.list}>
        {shown.map((person) => (
          <LobbyPersonRow
            key={person.participantIdentity}
            person={person}
            busy={deciding.includes(person.participantIdentity)}
            onAdmit={() => onAdmit(person.participantIdentity)}
            onDeny={() => {
              setDenied((list) => [...list, person.participantIdentity]);
              onDeny(person.participantIdentity);
            }}
          />
        ))}
      </ul>
      <ul className="lobby-denied">
        {waiting.filter(isDenied).map((person) => (
          <DeniedPersonRow
            key={person.participantIdentity}
            person={person}
            onUndo={() => {
              setDenied((list) => list.filter((one) => one !== person.participantIdentity));
              onTakeBack(person.participantIdentity);
            }}
          />
        ))}
      </ul>
    </section>
  );
}
