/*
 * Edits when a meeting starts, how long it lasts, and whether it takes the whole day. The form
 * holds a start and a duration, not an end, so moving the start keeps the length. StartField
 * stands between the text of the browser's date field and the number in the form, and remembers
 * the typed text while it can't be read as a time.
 */
import { Calendar } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from 'react-i18next';
import { formatLocale } from '../../core/helpers';
import { localTimeZone, serviceNow } from '../../core/times';
import { Checkbox, Input, Select } from '../../core/ui';
import { allDayRangeOf } from '../dates';
import { formatMeetingDuration } from '../formatMeetingDuration';
import { scheduleWindowEndInput, scheduleWindowStartInput, toInputValue } from '../store';
import type { MeetingForm } from './meetingForm';

const DURATIONS_MINUTES = [15, 30, 45, 60, 90, 120, 180, 240, 480];

interface TimeFieldsProps {
  form: MeetingForm;
  onChange(changes: Partial<MeetingForm>): void;
}

export function TimeFields({ form, onChange }: TimeFieldsProps) {
  const { t } = useTranslation();
  // Ticking all day moves the start to the beginning of its day; unticking leaves it there, with
  // the duration that was set before.
  const { startsAt, durationMinutes, isAllDay } = form;
  const [bounds] = useState(() => ({
    min: scheduleWindowStartInput(),
    max: scheduleWindowEndInput(),
  }));
  // A meeting of 50 minutes gets its own option between 45 and 60, so that the select has one for
  // its value. The set drops a duration that is listed already, and the comparison sorts by
  // number, not as text.
  const durations = [...new Set([...DURATIONS_MINUTES, durationMinutes])].sort((a, b) => a - b);
  return (
    <div className="composer-times">
      <StartField
        startsAt={startsAt}
        bounds={bounds}
        onChange={(time) => onChange({ startsAt: time })}
      />
      <div className="composer-duration">
        <span aria-hidden="true">{t('meetings.composer.duration')}</span>
        <Select
          label={t('meetings.composer.duration')}
          options={durations.map((minutes) => ({
            value: String(minutes),
            label: formatMeetingDuration(0, minutes * 60_000),
          }))}
          value={String(durationMinutes)}
          disabled={isAllDay}
          onChange={(value) => onChange({ durationMinutes: Number(value) })}
        />
      </div>
      <Checkbox
        checked={isAllDay}
        onChange={(isOn) =>
          onChange({ isAllDay: isOn, ...(isOn && { startsAt: allDayRangeOf(startsAt).start }) })
        }
      >
        {t('meetings.composer.allDay')}
      </Checkbox>
      <p>
        {t('common.labelAndValue', {
          label: t('meetings.composer.timezone'),
          value: localTimeZone(),
        })}
      </p>
    </div>
  );
}

interface StartFieldProps {
  startsAt: number;
  bounds: { min: string; max: string };
  onChange(startsAt: number): void;
}

function StartField({ startsAt, bounds, onChange }: StartFieldProps) {
  const { t, i18n } = useTranslation();
  /** Halfway through another date the field holds nothing, and must not be filled again meanwhile. */
  const [typed, setTyped] = useState({ text: '', startsAt: Number.NaN });
  const type = (text: string) => {
    // Text without a zone is read as local time. An empty field gives NaN, and the form gets the
    // current time instead, while the field stays empty because the remembered start equals the
    // form's.
    const time = new Date(text).getTime();
    const read = Number.isNaN(time) ? serviceNow() : time;
    setTyped({ text, startsAt: read });
    onChange(read);
  };
  // Before typing and after blur the remembered start is NaN, which equals nothing, so the field
  // shows the form's time.
  return (
    <Input
      type="datetime-local"
      lang={formatLocale(i18n.language)}
      label={t('meetings.composer.start')}
      icon={<Calendar size={16} />}
      className="composer-start"
      {...bounds}
      value={typed.startsAt === startsAt ? typed.text : toInputValue(startsAt)}
      onChange={(event) => type(event.target.value)}
      onBlur={() => setTyped({ text: '', startsAt: Number.NaN })}
    />
  );
}
