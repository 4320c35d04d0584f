import { useEffect } from 'react';
import { logger } from '../../core/log';
import { parseMeetingRef } from '../../core/meetings';
import { asRecord, finiteNumber } from '../../core/net';
import { addListeners, messagingSocketService } from '../../core/sockets';
import { useLatest } from './useLatest';

interface TimeLimitWarning {
  meetingId: string;
  segundosRestantes: number;
  limiteSegundos?: number;
}

/** Also when the person alone was sent away. Answers how to stop watching. */
export function watchMeetingEnd(
  meetingId: string | undefined,
  onEnd: (isTimeUp: boolean) => void,
): () => void {
  if (!meetingId) return () => {};
  const end = (payload: unknown) => {
    if (parseMeetingRef(payload)?.meetingId !== meetingId) return;
    const isTimeUp = isTimeLimitEnd(payload);
    logger.call.log(
      isTimeUp
        ? '[Sala] La reunión se ha cerrado por el tope de tiempo: se sale de la sala'
        : '[Sala] La reunión se acabó para mí: se sale de la sala',
    );
    onEnd(isTimeUp);
  };
  return addListeners(messagingSocketService, {
    meeting_ended: end,
    meeting_cancelled: end,
    meeting_participant_removed: end,
  });
}

function isTimeLimitEnd(payload: unknown): boolean {
  return asRecord(payload).reason === 'time_limit';
}

/** Null for another meeting's. */
export function parseTimeLimitWarning(
  payload: unknown,
  meetingId: string | undefined,
): TimeLimitWarning | null {
  if (!meetingId || parseMeetingRef(payload)?.meetingId !== meetingId) return null;
  const { seconds_left: left, limit_seconds: limit } = asRecord(payload);
  return {
    meetingId,
    segundosRestantes: Math.max(0, finiteNumber(left) ?? 0),
    limiteSegundos: finiteNumber(limit),
  };
}

export function useTimeLimitWarning(
  meetingId: string | undefined,
  onWarning: (warning: TimeLimitWarning) => void,
): void {
  const latest = useLatest(onWarning);
  useEffect(() => {
    if (!meetingId) return;
    return addListeners(messagingSocketService, {
      meeting_time_limit_warning(payload: unknown) {
        const warning = parseTimeLimitWarning(payload, meetingId);
        if (!warning) return;
        logger.call.log(
          `⏳ [Sala] El servidor avisa del tope: quedan ${warning.segundosRestantes} s`,
        );
        latest.current(warning);
      },
    });
  }, [meetingId, latest]);
}

/** At every connection of the messaging socket: what happened without it has to be read again. */
export function useOnSocketConnect(
  meetingId: string | undefined,
  onConnect: (meetingId: string) => void,
): void {
  const latest = useLatest(onConnect);
  useEffect(() => {
    if (!meetingId) return;
    return addListeners(messagingSocketService, { connect: () => latest.current(meetingId) });
  }, [meetingId, latest]);
}
