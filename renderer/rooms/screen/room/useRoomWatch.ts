import i18next from 'i18next';
import { useEffect } from 'react';
import type { NoticeRequest } from '../../../../bridge';
import { meetingNoticeOf, showErrorNotice, showNotification } from '../../../core/notices';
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
        // The main window tells of a cancelled one, too.
        const about = meetingId && meetingNoticeOf(meetingId);
        if (isTimeUp) tellEnd({ title, body: i18next.t('meetings.timeLimit.endedBody'), about });
        // A guest's page says so by itself.
        else if (!isGuest) tellEnd({ title, body: i18next.t('guest.lobbyEnded'), about });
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
function tellEnd(notice: NoticeRequest): void {
  showErrorNotice(notice.body);
  void showNotification(notice);
}
