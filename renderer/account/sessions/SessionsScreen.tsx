/*
 * Shows the account's sessions twenty at a time and lets the person close one, all the others, or
 * all of them. The list and its loading state come from useSessions, while the closing requests go
 * through sessionsApi, which answers true or false instead of rejecting. One row is closed at a
 * press, but the two wider ways first open a confirmation dialog. The closing state is checked
 * before a row is closed or a question is asked, so neither begins while a request is under way.
 */
import { Laptop } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { SettingsPage } from '../../core/SettingsPage';
import { AuthStore } from '../../core/session';
import {
  Button,
  Card,
  ConfirmDialog,
  EmptyState,
  FailedState,
  Spinner,
  showAlert,
} from '../../core/ui';
import { hasRecordingsToLose } from '../neededFromAbove';
import { SessionRow } from './SessionRow';
import { sessionsApi } from './sessionsApi';
import { useSessions } from './useSessions';
import './SessionsScreen.css';

/**
 * Both the first page and the step of the button for more: 20 rows, then 40, then 60. The whole
 * list is already loaded, so showing more asks the service for nothing.
 */
const SESSIONS_PAGE_SIZE = 20;

/** What may be asked, by the names of its texts. */
type Question = 'closeOthers' | 'closeAll';

/** Where the account is signed in, and the ways to end that. */
export function SessionsScreen() {
  const { t } = useTranslation();
  const { sessions, isLoading, hasFailed, load, leaveOut } = useSessions();
  const [shownCount, setShownCount] = useState(SESSIONS_PAGE_SIZE);
  const [question, setQuestion] = useState<Question>();
  /** The way out deletes recordings, too. */
  const [losesRecordings, setLosesRecordings] = useState(false);
  /** What is being closed: one session by its id, or several. */
  const [closing, setClosing] = useState<string>();

  // Holds closing for as long as the request runs and shows the alert when it is refused. The
  // request must not reject: closing would then stay set, and closeOne and ask would return at
  // once from then on.
  async function close(what: string, ask: () => Promise<boolean>): Promise<boolean> {
    setClosing(what);
    const isClosed = await ask();
    setClosing(undefined);
    if (!isClosed) showAlert(t('sesiones.failed'));
    return isClosed;
  }

  async function closeOne(id: string) {
    if (closing) return;
    // The row goes before the service has answered. When the closing fails, the list is fetched
    // again, so that a session still open comes back.
    leaveOut(id);
    if (!(await close(id, () => sessionsApi.cerrarLa(id)))) load();
  }

  async function closeSeveral(what: Question) {
    setQuestion(undefined);
    if (what === 'closeOthers') {
      if (await close(what, () => sessionsApi.cerrarLasDemas())) load();
    } else if (await close(what, () => sessionsApi.cerrarTodas())) {
      // Closing all ends the session of this device too, so the local sign-in ends with it, but
      // only once the service has accepted.
      await AuthStore.getState().logout();
    }
  }

  async function ask(what: Question) {
    if (closing) return;
    // Only closeAll ends in a logout here, so only it looks for recordings; closeOthers sets this
    // back to false. The check is awaited before the question is set, so the dialog opens with its
    // whole message.
    setLosesRecordings(what === 'closeAll' && (await hasRecordingsToLose()));
    setQuestion(what);
  }

  const several = (what: Question) => ({
    isLoading: closing === what,
    onClick: () => ask(what),
  });
  return (
    <SettingsPage title={t('sesiones.title')}>
      <p className="settings-page-text">{t('sesiones.explain')}</p>
      {sessions.length > 0 && (
        <Card>
          {sessions.slice(0, shownCount).map((session) => (
            <SessionRow key={session.id} session={session} onClose={() => closeOne(session.id)} />
          ))}
        </Card>
      )}
      {isLoading && <Spinner className="sessions-spinner" size={24} />}
      {!isLoading && hasFailed && (
        <FailedState icon={<Laptop size={28} />} onRetry={load}>
          {t('sesiones.error')}
        </FailedState>
      )}
      {!isLoading && !hasFailed && sessions.length === 0 && (
        <EmptyState icon={<Laptop size={28} />}>{t('sesiones.empty')}</EmptyState>
      )}
      {sessions.length > shownCount && (
        <Button variant="outline" onClick={() => setShownCount(shownCount + SESSIONS_PAGE_SIZE)}>
          {t('sesiones.more')}
        </Button>
      )}
      <div className="sessions-actions">
        <Button variant="outline" {...several('closeOthers')}>
          {t('sesiones.closeOthers')}
        </Button>
        <Button variant="danger" {...several('closeAll')}>
          {t('sesiones.closeAll')}
        </Button>
        <p>{t('sesiones.meetingsWarning')}</p>
      </div>
      <ConfirmDialog
        visible={question !== undefined}
        type="error"
        title={t(`sesiones.${question ?? 'closeAll'}`)}
        message={[
          t(`sesiones.${question ?? 'closeAll'}Body`),
          losesRecordings ? t('actas.list.deleteBody') : '',
        ].join(' ')}
        confirmText={t(`sesiones.${question ?? 'closeAll'}`)}
        onConfirm={() => question && closeSeveral(question)}
        onCancel={() => setQuestion(undefined)}
      />
    </SettingsPage>
  );
}
