import i18next from 'i18next';
import { cachedDateTimeFormat } from '../../core/times';

export function defaultRecordingName(beganAt: number): string {
  const fecha = cachedDateTimeFormat(i18next.language, {}).format(beganAt);
  return i18next.t('actas.record.defaultName', { fecha });
}
