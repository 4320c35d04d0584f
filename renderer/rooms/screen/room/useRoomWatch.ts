import i18next from 'i18next';
import { useEffect } from 'react';
import { desktopApi, hasDesktop } from '../../../core/desktop';
import { logger } from '../../../core/log';
import { showErrorNotice } from '../../../core/notices';
import { useLatest, useTimeLimitWarning, watchMeetingEnd } from '../../session';
import type { RoomViewProps } from './roomViewProps';

/** A meeting that ends takes the person out of its room, and warns before its time is up. */
export function useRoomWatch({ meetingId, title, onLeave }: RoomViewProps): void {
  const latest = useLatest({ title, onLeave });
  useEffect(
    () =>
      watchMeetingEnd(meetingId, (isTimeUp) => {
        if (isTimeUp) tellTimeIsUp(latest.current.title);
        latest.current.onLeave();
      }),
    [meetingId, latest],
  );
  useTimeLimitWarning(meetingId, ({ segundosRestantes }) => {
    const minutes = Math.max(1, Math.round(segundosRestantes / 60));
    showErrorNotice(i18next.t('meetings.timeLimit.warningBody', { minutes }));
  });
}

/** On the desktop, too: a meeting's own window closes at once, and takes its notice along. */
function tellTimeIsUp(title: string): void {
  const body = i18next.t('meetings.timeLimit.endedBody');
  showErrorNotice(body);
  if (!hasDesktop()) return;
  desktopApi.showNotification({ title, body }).catch((error) => {
    logger.call.warn('[Sala] No se pudo avisar del final:', error);
  });
}
