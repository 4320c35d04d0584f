import { useCallback } from 'react';
import { useTranslation } from 'react-i18next';
import { MEETING_MAX_DAYS_AHEAD } from '../core/constants';
import { serviceNow } from '../core/times';
import { startOfDay } from './dates';

/** Says why a meeting may not start then. */
export function useStartRefusal(): (startsAt: number) => string {
  const { t } = useTranslation();
  return useCallback(
    (startsAt) =>
      startsAt < startOfDay(serviceNow())
        ? t('meetings.errors.inThePast')
        : t('meetings.errors.tooFarAhead', { days: MEETING_MAX_DAYS_AHEAD }),
    [t],
  );
}
