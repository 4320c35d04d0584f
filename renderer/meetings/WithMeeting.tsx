import { CalendarX } from 'lucide-react';
import { type ReactNode, useEffect, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { useNavigate } from 'react-router';
import type { MeetingRecord } from '../core/meetings';
import { addListeners, messagingSocketService } from '../core/sockets';
import { Button, EmptyState, Spinner } from '../core/ui';
import { MeetingsStore } from './store';
import './WithMeeting.css';

interface WithMeetingProps {
  id: string;
  /** Asks the service also for a meeting that is known already, and again at every connection. */
  rereads?: boolean;
  children(meeting: MeetingRecord): ReactNode;
}

/** A screen about one meeting, as soon as the meeting is known. */
export function WithMeeting({ id, rereads = false, children }: WithMeetingProps) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const meeting = MeetingsStore(({ meetings }) => meetings.find((one) => one.id === id));
  const [searchedId, setSearchedId] = useState<string>();
  const mustAsk = rereads || !meeting;

  useEffect(() => {
    if (!mustAsk) return;
    const ask = async () => {
      await MeetingsStore.getState().fetchMeeting(id);
      setSearchedId(id);
    };
    void ask();
    // Nobody told of its changes while the line was down.
    return addListeners(messagingSocketService, { connect: ask });
  }, [id, mustAsk]);

  if (meeting) return children(meeting);
  return (
    <div className="meeting-missing">
      {searchedId === id ? (
        <>
          <EmptyState icon={<CalendarX size={28} />}>{t('meetings.errors.notFound')}</EmptyState>
          <Button variant="outline" onClick={() => navigate('/meetings')}>
            {t('common.back')}
          </Button>
        </>
      ) : (
        <Spinner size={48} />
      )}
    </div>
  );
}
