import type { PhoneCallErrorCode, PhoneCallStatus, PhoneNumbersApi } from '../api';

const POLL_INTERVAL_MS = 2500;
/** As long as events come, nobody has to ask. */
const EVENT_QUIET_MS = 10_000;
const NOT_ANSWERED: readonly PhoneCallErrorCode[] = ['busy', 'no_answer', 'wrong_number'];

/** What the person is told of a call that ended like this; nothing when it was a good one. */
export function phoneCallFailureReason({
  status,
  reason,
}: Pick<PhoneCallStatus, 'status' | 'reason'>): PhoneCallErrorCode | null {
  if (status === 'failed') return 'call_failed';
  if (status !== 'not_answered') return null;
  return NOT_ANSWERED.find((known) => known === reason) ?? 'no_answer';
}

/** Tells how the call stands, until the answer is called. The same may be told several times. */
export function followPhoneCall(
  api: Pick<PhoneNumbersApi, 'watchPhoneCall' | 'getPhoneCall'>,
  room: string,
  onStatus: (status: PhoneCallStatus) => void,
): () => void {
  let heardAtMs = Number.NEGATIVE_INFINITY;
  let isAsking = false;
  let isOver = false;
  const stopWatching = api.watchPhoneCall(room, (status) => {
    heardAtMs = performance.now();
    onStatus(status);
  });
  const poll = async () => {
    if (isAsking || performance.now() - heardAtMs < EVENT_QUIET_MS) return;
    isAsking = true;
    const answer = await api.getPhoneCall(room);
    isAsking = false;
    if (answer.ok && !isOver) onStatus(answer.data);
  };
  const timer = setInterval(poll, POLL_INTERVAL_MS);
  return () => {
    isOver = true;
    clearInterval(timer);
    stopWatching();
  };
}
