import i18next from 'i18next';
import { cachedDateTimeFormat } from '../core/times';

/** With the time: there may be several on one day. */
const FORMAT = {
  day: 'numeric',
  month: 'numeric',
  year: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
} as const;

export function defaultRecordingName(beganAt: number): string {
  const fecha = cachedDateTimeFormat(i18next.language, FORMAT).format(beganAt);
  return i18next.t('actas.record.defaultName', { fecha });
}
