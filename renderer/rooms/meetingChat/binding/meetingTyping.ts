/*
 * Carries typing signs both ways over the messaging socket. Incoming payloads are parsed against
 * the meeting and the current time, and useTypers turns them into the list that is shown. Outgoing
 * signs go through createTypingSignals, which is given both sends and the interval between them.
 */
import { useCallback, useEffect, useMemo } from 'react';
import {
  createTypingSignals,
  parseMeetingTyping,
  type Typer,
  type TypingSignals,
  useTypers,
} from '../../../chat';
import { addListeners, messagingSocketService } from '../../../core/sockets';

const TYPING_SEND_INTERVAL_MS = 3000;

/** Who else is writing in the meeting's chat. */
export function useMeetingTypers(meetingId: string | undefined, myId: string): Typer[] {
  const listen = useCallback(
    (hear: (sign: Typer | null, isTyping: boolean) => void) => {
      // Without a meeting nothing is subscribed, yet the caller still gets a function to
      // unsubscribe with.
      if (!meetingId) return () => {};
      const read = (payload: unknown) => parseMeetingTyping(payload, meetingId, Date.now());
      return addListeners(messagingSocketService, {
        meeting_typing: (payload: unknown) => hear(read(payload), true),
        meeting_stop_typing: (payload: unknown) => hear(read(payload), false),
      });
    },
    [meetingId],
  );
  return useTypers(listen, myId);
}

/** Tells the others of the meeting that the person writes. */
export function useMeetingTypingSignals(meetingId: string | undefined): TypingSignals {
  const signals = useMemo(
    () =>
      meetingId
        ? createTypingSignals({
            start: () => messagingSocketService.sendMeetingTyping(meetingId),
            stop: () => messagingSocketService.sendMeetingStopTyping(meetingId),
            everyMs: TYPING_SEND_INTERVAL_MS,
          })
        : { typed() {}, end() {} },
    [meetingId],
  );
  // The cleanup ends the signals being left, both when the meeting changes and when the screen
  // goes away.
  useEffect(() => signals.end, [signals]);
  return signals;
}
