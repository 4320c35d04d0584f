import { Hash, Video } from 'lucide-react';
import { useCallback, useEffect, useEffectEvent, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useNavigate } from 'react-router';
import type { MeetingRecord } from '../../core/meetings';
import { Button, Spinner, Toast, useToast } from '../../core/ui';
import { JoinByCodeDialog } from '../joining';
import { MeetingsStore } from '../store';
import { MeetingListView } from './MeetingListView';
import { useMeetNow } from './useMeetNow';
import { useNowClock } from './useNowClock';
import './MeetingsScreen.css';

/** The person's meetings, and the ways into one. */
export function MeetingsScreen() {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const meetings = MeetingsStore((state) => state.meetings);
  const isLoading = MeetingsStore((state) => state.isLoading);
  const now = useNowClock();
  const { toast, hideToast, showError } = useToast();
  const { meetNow, isStarting } = useMeetNow(showError);
  const [isJoining, setIsJoining] = useState(false);
  useLoadErrors(showError);

  useEffect(() => void MeetingsStore.getState().loadMeetings(), []);

  const open = useCallback((meeting: MeetingRecord) => navigate(pathOf(meeting)), [navigate]);
  const join = useCallback(
    (meeting: MeetingRecord) => navigate(`${pathOf(meeting)}/prejoin`),
    [navigate],
  );
  return (
    <div className="meetings-screen">
      <Toast {...toast} onHide={hideToast} />
      <header className="meetings-header">
        <h1>{t('tabs.meetings')}</h1>
        <Button variant="outline" size="sm" onClick={() => setIsJoining(true)}>
          <Hash size={16} />
          {t('meetings.actions.joinByCode')}
        </Button>
        <Button variant="primary" size="sm" onClick={meetNow} isLoading={isStarting}>
          <Video size={16} />
          {t('meetings.actions.meetNow')}
        </Button>
      </header>
      {isLoading && meetings.length === 0 ? (
        <Spinner size={48} className="meetings-loading" />
      ) : (
        <MeetingListView meetings={meetings} now={now} onOpen={open} onJoin={join} />
      )}
      {isJoining && <JoinByCodeDialog onClose={() => setIsJoining(false)} />}
    </div>
  );
}

/** Other failures are told by the screens that caused them. */
function useLoadErrors(show: (text: string) => void): void {
  const { t } = useTranslation();
  const error = MeetingsStore((state) => state.error);
  const tell = useEffectEvent((code: string | null) => {
    if (code !== 'LOAD_STALE' && code !== 'LOAD_FAILED') return;
    show(t(code === 'LOAD_STALE' ? 'meetings.errors.loadStale' : 'meetings.errors.loadFailed'));
    MeetingsStore.getState().clearError();
  });
  useEffect(() => tell(error), [error]);
}

function pathOf({ id }: MeetingRecord): string {
  return `/meetings/${encodeURIComponent(id)}`;
}
