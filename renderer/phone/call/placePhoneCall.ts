import { withinTime } from '../../core/helpers';
import { callNoticeOf, withdrawNotice } from '../../core/notices';
import {
  type IdempotencyKeyHolder,
  keysOfAccounts,
  type PhoneApiResult,
  type PhoneCallRequest,
  type PhoneCallTicket,
  type PhoneErrorCode,
  type PhoneNumbersApi,
} from '../api';

type Answer = PhoneApiResult<PhoneCallTicket | null>;

/** They say that this call is nowhere. After any other refusal, an earlier order may still have dialled. */
const ABOUT_THE_CALL: readonly PhoneErrorCode[] = [
  'bad_request',
  'idempotency_key_reused',
  'language_pair_not_supported',
  'caller_id_not_verified',
  'call_in_progress',
  'bad_number',
  'unknown_destination',
  'special_rate_number',
  'country_not_offered',
  'caller_number_not_usable',
  'no_own_number_for_country',
];
/** Nobody waits longer for the end of a call that is in the way. */
const LONGEST_WAIT_MS = 3000;

/** A call stays in them until somebody knows what has become of it. */
export const callKeys = keysOfAccounts();

/**
 * Has a telephone dialled, once for each key. In the way may be a call whose answer was lost: it is hung up
 * first.
 */
export async function placePhoneCall(
  api: PhoneNumbersApi,
  keys: IdempotencyKeyHolder,
  request: PhoneCallRequest,
  repeatUntil: AbortSignal,
): Promise<Answer> {
  const answer = await api.startPhoneCall(request, repeatUntil);
  const isInTheWay = !answer.ok && answer.error === 'call_in_progress';
  if (isInTheWay && (await hangUpInTheWay(api, keys, request, repeatUntil))) {
    return placePhoneCall(api, keys, request, repeatUntil);
  }
  if (isKnown(answer)) keys.forget(request.idempotencyKey);
  // Whoever is called back was missed no longer.
  if (answer.ok) void withdrawNotice(callNoticeOf(request.to));
  return answer;
}

/** Only its own order tells in which room it is. As long as it runs, the service dials nothing new for it. */
async function hangUpInTheWay(
  api: PhoneNumbersApi,
  keys: IdempotencyKeyHolder,
  { idempotencyKey }: PhoneCallRequest,
  repeatUntil: AbortSignal,
): Promise<boolean> {
  for (const { of, key } of keys.otherThan(idempotencyKey)) {
    if (repeatUntil.aborted) return false;
    const lost = { ...JSON.parse(of), idempotencyKey: key };
    const answer = await api.startPhoneCall(lost, repeatUntil);
    if (isKnown(answer)) keys.forget(key);
    if (!answer.ok || !answer.data) continue;
    await withinTime(api.hangUpPhoneCall(answer.data.room), LONGEST_WAIT_MS).catch(() => {});
    return !repeatUntil.aborted;
  }
  return false;
}

function isKnown(answer: Answer): boolean {
  return answer.ok ? answer.data !== null : ABOUT_THE_CALL.includes(answer.error);
}
