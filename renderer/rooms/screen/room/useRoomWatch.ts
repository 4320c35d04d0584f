import i18next from 'i18next';
import { useEffect } from 'react';
import { showErrorNotice, showNotification } from '../../../core/notices';
import { useLatest, useTimeLimitWarning, watchMeetingEnd } from '../../session';
import type { RoomViewProps } from './roomViewProps';

/** A meeting that ends takes the person out of its room, and warns before its time is up. */
export function useRoomWatch({ meetingId, title, session, onLeave }: RoomViewProps): void {
  const latest = useLatest({ title, onLeave });
  const { soyInvitado: isGuest } = session;
  useEffect(
    () =>
      watchMeetingEnd(meetingId, (isTimeUp) => {
        const { title, onLeave } = latest.current;
        if (isTimeUp) tellEnd(title, i18next.t('meetings.timeLimit.endedBody'));
        // A guest's page says so by itself.
        else if (!isGuest) tellEnd(title, i18next.t('guest.lobbyEnded'));
        onLeave({ ended: true });
      }),
    [meetingId, isGuest, latest],
  );
  useTimeLimitWarning(meetingId, ({ segundosRestantes }) => {
    const minutes = Math.max(1, Math.round(segundosRestantes / 60));
    showErrorNotice(i18next.t('meetings.timeLimit.warningBody', { minutes }));
  });
}

/** On the desktop, too: a meeting's own window closes at once, and takes its notice along. */
function tellEnd(title: string, body: string): void {
  showErrorNotice(body);
  void showNotification({ title, body });
}
