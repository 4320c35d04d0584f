/*
 * Lets a user ask for a caller number and then confirm it with a code. A number has to be asked
 * for before it can be confirmed, and a new code has to wait until a minute after the last.
 * Successful calls all reply through answer, which derives the state from verified_at.
 */
import type { CallerId, CallerIds } from '../data';
import { ok, type Router, refuse, textOf } from '../http';
import { isPhoneNumber } from './telephones';

/** No code leaves this service: it is the same for everybody. */
const CODE = '123456';
const NEXT_CODE_AFTER_MS = 60_000;
const SPAIN = { country: 'ES', callingCode: '+34' };

/** Whose telephone it is that others see when a person calls them. */
export function addCallerIdRequests(router: Router, callerIds: CallerIds): void {
  router.signedIn('GET', '/api/caller-id/', ({ user }) => answer(callerIds.of(user.id)));

  router.signedIn('POST', '/api/caller-id/', async ({ user, readJson }) => {
    const body = await readJson();
    const phone = textOf(body.phone);
    const { channel } = body;
    if (!isPhoneNumber(phone)) return refuse(400, 'bad_number');
    // answer names Spain as the country of whatever number it gets, which relies on this check.
    if (!phone.startsWith(SPAIN.callingCode)) return refuse(400, 'caller_id_not_offered');
    if (channel !== 'sms' && channel !== 'call') return refuse(400, 'bad_channel');
    // A number not asked for before counts from 0, so its wait is far below zero. One asked for 15
    // seconds ago has 45,000 ms left and gets a retry_after of 45.
    const waitMs =
      (callerIds.find(user.id, phone)?.asked_at ?? 0) + NEXT_CODE_AFTER_MS - Date.now();
    if (waitMs > 0) {
      return refuse(429, 'code_sent_moments_ago', { retry_after: Math.ceil(waitMs / 1000) });
    }
    callerIds.ask(user.id, phone, channel);
    const asked = callerIds.find(user.id, phone);
    // Blanks verified_at in a copy, so a number verified earlier is answered as pending after a
    // new request.
    return answer(asked && { ...asked, verified_at: null });
  });

  router.signedIn('POST', '/api/caller-id/confirm', async ({ user, readJson }) => {
    const body = await readJson();
    const phone = textOf(body.phone);
    const code = textOf(body.code);
    if (!/^\d+$/.test(code)) return refuse(400, 'bad_code');
    if (!callerIds.find(user.id, phone)) return refuse(409, 'number_not_asked');
    if (code !== CODE) return refuse(400, 'wrong_code');
    callerIds.verify(user.id, phone);
    return answer(callerIds.of(user.id));
  });

  router.signedIn('DELETE', '/api/caller-id/', ({ user }) => {
    callerIds.forget(user.id);
    return answer(undefined);
  });
}

function answer(callerId: CallerId | undefined) {
  const number = callerId && {
    phone: callerId.phone,
    country: SPAIN.country,
    state: callerId.verified_at ? 'verified' : 'pending',
    channel: callerId.channel,
    asked_at: new Date(callerId.asked_at).toISOString(),
    verified_at: callerId.verified_at && new Date(callerId.verified_at).toISOString(),
  };
  // JSON drops undefined fields, so a missing number is sent as null.
  return ok({ data: { countries: [SPAIN.country], number: number ?? null } });
}
