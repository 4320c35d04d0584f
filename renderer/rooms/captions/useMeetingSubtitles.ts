/*
 * Keeps the subtitles state of one meeting: reads it at once, polls it every 30 seconds if wanted,
 * and lets the caller switch it. Reads and changes can overlap, so each answer is checked against
 * two refs, the meeting last asked about and a running count of changes, before it may touch the
 * state. Errors that will not pass by themselves end the polling.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import { logger } from '../../core/log';
import type { MeetingsResult, SubtitlesPolicy } from '../../core/meetings';
import { wish } from '../../core/net';
import { MeetingsService } from '../../store';
import { type SubtitlesState, toSubtitlesState } from './subtitlesState';

interface MeetingSubtitlesOptions {
  /** Whether to ask again and again; true unless told. */
  repitiendo?: boolean;
  /** In place of the meetings service. */
  pedirElEstado?(meetingId: string): Promise<MeetingsResult<SubtitlesPolicy>>;
  /** Another value has the state read again. */
  seReleeCon?: unknown;
}

export interface MeetingSubtitles {
  estado: SubtitlesState | null;
  cambiar(on: boolean): Promise<void>;
}

export const SUBTITLES_POLL_MS = 30_000;

const NOT_THIS_ACCOUNTS = 'meeting_not_registered';
/** A meeting that has just been made may not be known everywhere yet. */
const MAX_NOT_REGISTERED = 3;

export function useMeetingSubtitles(
  meetingId: string | null | undefined,
  enabled: boolean,
  { repitiendo = true, pedirElEstado, seReleeCon }: MeetingSubtitlesOptions = {},
): MeetingSubtitles {
  const [estado, setEstado] = useState<SubtitlesState | null>(null);
  /** Late answers about another meeting change nothing. */
  const asked = useRef<string | null>(null);
  /** What was read before the latest change, or during it, may tell of the time before. */
  const changes = useRef(0);
  const hasStopped = useRef(false);
  const notRegistered = useRef(0);

  const read = useCallback(async () => {
    if (!meetingId || hasStopped.current) return;
    asked.current = meetingId;
    // Noted before the request, to compare when the answer is there. A read that starts at count 4
    // is dropped if a change has meanwhile brought the count to 5 or 6.
    const { current: changesBefore } = changes;
    const answer = await (pedirElEstado
      ? pedirElEstado(meetingId)
      : MeetingsService.getInstance().getSubtitles(meetingId));
    if (asked.current !== meetingId || changes.current !== changesBefore) return;
    if (answer.success) {
      if (answer.data) setEstado(toSubtitlesState(answer.data));
      return;
    }
    const { error = '' } = answer;
    // Any other error starts the count anew, so a meeting that is slow to become known is not
    // given up for mixed failures.
    notRegistered.current = error === NOT_THIS_ACCOUNTS ? notRegistered.current + 1 : 0;
    const reason = error || 'sin motivo';
    hasStopped.current = shouldStopSubtitlesPolling({
      error,
      cuatrocientosCuatroSeguidos: notRegistered.current,
    });
    if (hasStopped.current) {
      const whose = error === NOT_THIS_ACCOUNTS ? ' (no es de esta cuenta)' : '';
      logger.call.warn(`[Subtítulos] Se deja de preguntar: ${reason}${whose}`);
    } else {
      logger.call.log(`[Subtítulos] No se pudo leer el estado: ${reason}`);
    }
  }, [meetingId, pedirElEstado]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: `seReleeCon` only says when to read again.
  useEffect(() => {
    if (!enabled || !meetingId) {
      setEstado(null);
      return;
    }
    void read();
    // The first poll comes a full interval after the read above. Without polling this is
    // undefined, which clearInterval accepts.
    const poll = repitiendo ? setInterval(read, SUBTITLES_POLL_MS) : undefined;
    return () => {
      clearInterval(poll);
      asked.current = null;
      // Clearing the meeting is not enough: the next run may ask about the same one and set it
      // again, and an answer still under way would then pass for a new one.
      changes.current += 1;
    };
  }, [enabled, meetingId, repitiendo, read, seReleeCon]);

  const cambiar = useCallback(
    async (on: boolean) => {
      if (!meetingId) return;
      asked.current = meetingId;
      // Counted here and again after the answer: the first step discards reads that began before
      // the change, the second those that began during it.
      changes.current += 1;
      const answer = await wish(`subtitles of meeting ${meetingId}`, (options) =>
        MeetingsService.getInstance().setSubtitles(meetingId, on, options),
      );
      changes.current += 1;
      if (!answer || asked.current !== meetingId) return;
      const { success, data, error } = answer;
      if (success) {
        if (data) setEstado(toSubtitlesState(data));
        return;
      }
      logger.call.warn(`[Subtítulos] El servidor no aceptó el cambio: ${error || 'sin motivo'}`);
      // After a refusal the state is read anew, to show what the server really holds. The count
      // has already gone up, so this read is not discarded.
      await read();
    },
    [meetingId, read],
  );

  return { estado, cambiar };
}

function shouldStopSubtitlesPolling({
  error,
  cuatrocientosCuatroSeguidos,
}: {
  error?: string;
  cuatrocientosCuatroSeguidos: number;
}): boolean {
  // Asking again with the same refused token would bring the same answer, so one is enough.
  if (error === 'INVALID_TOKEN') return true;
  // The first and second refusal let the polling go on; the third ends it.
  return error === NOT_THIS_ACCOUNTS && cuatrocientosCuatroSeguidos >= MAX_NOT_REGISTERED;
}
