import { Video } from 'lucide-react';
import { useTranslation } from 'react-i18next';
import { useNavigate } from 'react-router';
import { isolateText } from '../../core/language';
import type { MeetingRecord } from '../../core/meetings';
import { cachedDateTimeFormat, localTimeZone } from '../../core/times';
import { Button, breakable } from '../../core/ui';
import { formatLongDate, formatTimeRange } from '../dates';
import { formatMeetingDuration } from '../formatMeetingDuration';
import { isMeetingOver } from '../store';
import './TimeCard.css';

/** When the meeting is, what it is about, and the way in. */
export function TimeCard({ meeting }: { meeting: MeetingRecord }) {
  const { t, i18n } = useTranslation();
  const navigate = useNavigate();
  const { id, startsAt, endsAt, description } = meeting;
  const duration = isolateText(formatMeetingDuration(startsAt, endsAt));
  const canJoin = meeting.status !== 'cancelled' && !isMeetingOver(meeting);
  return (
    <section className="card meeting-time">
      <div>
        <div>
          <h2>{formatLongDate(startsAt, i18n.language)}</h2>
          <p>{`${formatTimeRange(startsAt, endsAt, i18n.language)} (${duration})`}</p>
          <MeetingZoneLine meeting={meeting} />
        </div>
        {canJoin && (
          <Button
            variant="primary"
            onClick={() => navigate(`/meetings/${encodeURIComponent(id)}/prejoin`)}
          >
            <Video size={18} />
            {t('meetings.actions.join')}
          </Button>
        )}
      </div>
      {description && <p dir="auto">{breakable(description)}</p>}
    </section>
  );
}

/** Who planned it elsewhere may speak of other hours. */
function MeetingZoneLine({ meeting }: { meeting: MeetingRecord }) {
  const { t, i18n } = useTranslation();
  const { startsAt, endsAt, timezone: zone } = meeting;
  const range =
    zone === localTimeZone()
      ? undefined
      : formatTimeRangeInZone(startsAt, endsAt, zone, i18n.language);
  return (
    <p className="meeting-zone">
      {range ? t('meetings.details.inZone', { zone, range: isolateText(range) }) : zone}
    </p>
  );
}

/** Nothing for a zone that this computer doesn't know. */
function formatTimeRangeInZone(start: number, end: number, timeZone: string, locale: string) {
  try {
    const options = { hour: '2-digit', minute: '2-digit', timeZone } as const;
    const format = cachedDateTimeFormat(locale, options);
    return `${format.format(start)} – ${format.format(end)}`;
  } catch {
    return undefined;
  }
}
