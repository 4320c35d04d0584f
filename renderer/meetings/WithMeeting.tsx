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
  /** Lists leave the people of a meeting out. */
  needsPeople?: boolean;
  children(meeting: MeetingRecord): ReactNode;
}

/** A screen about one meeting, as soon as the meeting is known. */
export function WithMeeting({ id, rereads, needsPeople, children }: WithMeetingProps) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const meeting = MeetingsStore(({ meetings }) => meetings.find((one) => one.id === id));
  const [search, setSearch] = useState<{ id: string; wasAnswered: boolean }>();
  const wasSearched = search?.id === id;
  const isKnown = meeting && (!needsPeople || meeting.participants.length > 0);
  const mustAsk = rereads || !isKnown;

  useEffect(() => {
    if (!mustAsk) return;
    const ask = async () => {
      const found = await MeetingsStore.getState().fetchMeeting(id);
      setSearch({ id, wasAnswered: found !== undefined });
    };
    void ask();
    // Nobody told of its changes while the line was down.
    return addListeners(messagingSocketService, { connect: ask });
  }, [id, mustAsk]);

  if (meeting && (isKnown || wasSearched)) return children(meeting);
  return (
    <div className="meeting-missing">
      {wasSearched ? (
        <>
          <EmptyState icon={<CalendarX size={28} />}>
            {t(search.wasAnswered ? 'meetings.errors.notFound' : 'meetings.errors.loadFailed')}
          </EmptyState>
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
