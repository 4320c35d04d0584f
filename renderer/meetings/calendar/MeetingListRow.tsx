import { memo } from 'react';
import { useTranslation } from 'react-i18next';
import type { MeetingRecord } from '../../core/meetings';
import { formatTimeHM } from '../../core/times';
import { Button } from '../../core/ui';
import { invitedPeople } from '../invitedPeople';
import { isMeetingLive } from '../store';
import './MeetingListRow.css';

interface MeetingListRowProps {
  meeting: MeetingRecord;
  now: number;
  locale: string;
  onOpen(meeting: MeetingRecord): void;
  onJoin(meeting: MeetingRecord): void;
}

export const MeetingListRow = memo((props: MeetingListRowProps) => {
  const { meeting, now, locale, onOpen, onJoin } = props;
  const { t } = useTranslation();
  const isLive = isMeetingLive(meeting, now);
  const state = isLive ? 'live' : meeting.status === 'cancelled' ? 'cancelled' : 'planned';
  const count = invitedPeople(meeting).length;
  return (
    <div className={`meeting-row meeting-row-${state}`}>
      <button type="button" className="meeting-row-open" onClick={() => onOpen(meeting)}>
        <span className="meeting-row-times">
          <strong>{formatTimeHM(meeting.startsAt, locale)}</strong>
          <span>{formatTimeHM(meeting.endsAt, locale)}</span>
        </span>
        <span className="meeting-row-words">
          <strong dir="auto">{meeting.title}</strong>
          {count > 0 && <span>{t('meetings.list.participants', { count })}</span>}
        </span>
      </button>
      {isLive && (
        <Button variant="primary" size="sm" onClick={() => onJoin(meeting)}>
          {t('meetings.actions.join')}
        </Button>
      )}
    </div>
  );
});
