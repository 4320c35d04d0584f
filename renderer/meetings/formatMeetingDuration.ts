import i18next from 'i18next';

/** Such as "45 min", "2 h" or "1 h 30 min", and in the signs of languages that have others. */
export function formatMeetingDuration(start: number, end: number): string {
  const total = Math.max(0, Math.round((end - start) / 60_000));
  const [hours, minutes] = [Math.floor(total / 60), total % 60];
  if (hours === 0) return withUnit(minutes, 'minute');
  const wholeHours = withUnit(hours, 'hour');
  return minutes === 0 ? wholeHours : `${wholeHours} ${withUnit(minutes, 'minute')}`;
}

function withUnit(value: number, unit: 'hour' | 'minute'): string {
  const { language } = i18next;
  const isLatin = !language || new Intl.Locale(language).maximize().script === 'Latn';
  if (isLatin) return `${value} ${unit === 'hour' ? 'h' : 'min'}`;
  return value.toLocaleString(language, { style: 'unit', unit, unitDisplay: 'short' });
}
