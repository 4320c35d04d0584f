import i18next from 'i18next';
import { useEffect } from 'react';
import { logger } from '../../core/log';
import { type MeetingRef, parseMeetingRef } from '../../core/meetings';
import { showNotification } from '../../core/notices';
import { addListeners, type MessagingEvents, messagingSocketService } from '../../core/sockets';
import { formatTimeHM } from '../../core/times';

/** By the ids of meetings: their start when the person was reminded. The service may do so more than once. */
const reminded = new Map<string, number | undefined>();

/** Tells of a meeting that is about to begin. */
export function MeetingRemindersListener({ enabled }: { enabled: boolean }) {
  useMeetingReminders(enabled);
  return null;
}

function useMeetingReminders(enabled: boolean): void {
  useEffect(() => {
    if (!enabled) return;
    return addListeners<MessagingEvents>(messagingSocketService, { meeting_starting: remind });
  }, [enabled]);
}

function remind(payload: unknown): void {
  const meeting = parseMeetingRef(payload);
  if (!meeting) return;
  const { meetingId, title, startsAt } = meeting;
  const isMoved = startsAt !== undefined && startsAt !== reminded.get(meetingId);
  if (reminded.has(meetingId) && !isMoved) {
    logger.general.info('[Meetings] Aviso repetido, ignorado:', meetingId);
    return;
  }
  reminded.set(meetingId, startsAt);
  void showNotification({
    title: title ?? i18next.t('tabs.meetings'),
    body: describeStart(meeting),
    navigateTo: { type: 'meeting', meetingId },
  });
  logger.general.info('[Meetings] Aviso de reunión próxima:', meetingId);
}

function describeStart({ startsAt }: MeetingRef): string {
  if (startsAt === undefined) return i18next.t('meetings.reminder.body');
  const time = formatTimeHM(startsAt, i18next.language);
  return i18next.t('meetings.reminder.bodyAt', { time });
}
