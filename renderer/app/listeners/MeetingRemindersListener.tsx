import { useEffect } from 'react';
import { addListeners, type MessagingEvents, messagingSocketService } from '../../core/sockets';
import { hearCancelled, remind } from './meetingNotices';

/** Tells of a meeting that is about to begin, or won't. */
export function MeetingRemindersListener({ enabled }: { enabled: boolean }) {
  useMeetingReminders(enabled);
  return null;
}

function useMeetingReminders(enabled: boolean): void {
  useEffect(() => {
    if (!enabled) return;
    return addListeners<MessagingEvents>(messagingSocketService, {
      meeting_starting: (payload) => void remind(payload),
      meeting_cancelled: (payload) => void hearCancelled(payload),
    });
  }, [enabled]);
}
