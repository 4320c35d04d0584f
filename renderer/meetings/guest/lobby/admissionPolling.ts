import type { GuestCallResult } from '../api';

/** What the service's answer to "may I come in?" means. */
export type PollVerdict =
  | { kind: 'admitted'; raw: unknown }
  /** `strange`: the service doesn't know the guest's pass any more. */
  | { kind: 'waiting' | 'denied' | 'ended' | 'strange' }
  | { kind: 'unknown'; error: string };

export const ADMISSION_POLL_INTERVAL_MS = 5000;
const POLL_UNKNOWNS_BEFORE_REPORT = 6;

export function classifyPoll(result: GuestCallResult<unknown>): PollVerdict {
  const { success, data, error, status } = result;
  if (success && typeof data === 'object' && data) return { kind: 'admitted', raw: data };
  if (error === 'IN_LOBBY') return { kind: 'waiting' };
  if (status === 401) return { kind: 'strange' };
  if (status === 403) return { kind: 'denied' };
  if (status === 404) return { kind: 'ended' };
  return { kind: 'unknown', error: error ?? 'UNKNOWN' };
}

interface PollingNeeds {
  /** Null while there is nothing to ask with. */
  ask(): Promise<GuestCallResult<unknown>> | null;
  onAnswer(verdict: PollVerdict): void;
  /** Once, after many answers in a row that say nothing. */
  onStruggling(error: string): void;
  intervalMs: number;
}

/** Asks at once and then again and again, until the answer is final. Answers how to ask now, and to stop. */
export function pollForAdmission({ ask, onAnswer, onStruggling, intervalMs }: PollingNeeds) {
  let isOver = false;
  let isAsking = false;
  let unknowns = 0;
  let hasReported = false;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const pollNow = async () => {
    if (isOver || isAsking) return;
    clearTimeout(timer);
    const question = ask();
    if (question) {
      isAsking = true;
      const verdict = await question.then(classifyPoll, toUnknown);
      isAsking = false;
      if (isOver) return;
      unknowns = verdict.kind === 'unknown' ? unknowns + 1 : 0;
      if (verdict.kind === 'unknown' && unknowns >= POLL_UNKNOWNS_BEFORE_REPORT && !hasReported) {
        hasReported = true;
        onStruggling(verdict.error);
      }
      isOver = verdict.kind !== 'waiting' && verdict.kind !== 'unknown';
      onAnswer(verdict);
    }
    if (!isOver) timer = setTimeout(pollNow, intervalMs);
  };
  void pollNow();

  return {
    pollNow,
    stop() {
      isOver = true;
      clearTimeout(timer);
    },
  };
}

function toUnknown(failure: unknown): PollVerdict {
  return { kind: 'unknown', error: (failure instanceof Error && failure.name) || 'Error' };
}
