/*
 * Handles the requests with which a window prepares, places, follows and hangs up a call to a
 * telephone. Setup, the check of a destination and the placing all rest on callerNumbersOf, so
 * they agree on who may call. The calls themselves live in phoneCalls, where the last two requests
 * find them by user and room.
 */
import { deviceOf } from '../calls';
import { isLanguage } from '../configuration';
import type { Data, User } from '../data';
import { ok, type Router, refuse, textOf } from '../http';
import type { Rooms } from '../rooms';
import { describe, type PhoneCalls } from './phoneCalls';
import { isPhoneNumber } from './telephones';

interface Needs {
  data: Pick<Data, 'callerIds' | 'phoneNumbers'>;
  phoneCalls: PhoneCalls;
  rooms: Pick<Rooms, 'addressFor'>;
}

/** What windows ask of calls to telephones. */
export function addPhoneCallRequests(router: Router, needs: Needs): void {
  const { data, phoneCalls, rooms } = needs;

  /** With which numbers the person can call; their own telephone first. */
  function callerNumbersOf(user: User) {
    const own = data.callerIds.of(user.id);
    // A telephone whose code is still awaited has no verified_at and is left out.
    return [
      ...(own?.verified_at ? [{ number: own.phone, country: 'ES', mine: true }] : []),
      ...data.phoneNumbers
        .of(user.id)
        .filter(({ status }) => status === 'active')
        .map(({ number, country }) => ({ number, country, mine: false })),
    ];
  }

  /** Why this call can't be placed; nothing when it can. */
  function refusalOf(to: string, callerNumber: string, user: User): string | null {
    const mine = callerNumbersOf(user);
    // The order decides which code is given: somebody without any number who also mistypes the
    // destination hears 'bad_number' first.
    if (!isPhoneNumber(to)) return 'bad_number';
    if (mine.length === 0) return 'number_required';
    // An empty caller number means that none was chosen, which is fine as long as the person has
    // one at all.
    const isUsable = !callerNumber || mine.some(({ number }) => number === callerNumber);
    return isUsable ? null : 'caller_number_not_usable';
  }

  router.signedIn('GET', '/api/phone-calls/setup', ({ user }) => {
    const callerNumbers = callerNumbersOf(user);
    const isVerified = callerNumbers.some(({ mine }) => mine);
    return ok({
      data: {
        steps: [{ id: 'phone_code', state: isVerified ? 'done' : 'todo' }],
        can: { call_phones: callerNumbers.length > 0 },
        numbers: callerNumbers,
      },
    });
  });

  router.signedIn('GET', '/api/phone-calls/destination', ({ user, query }) => {
    const callerNumber = query.get('caller_number') ?? '';
    const why = refusalOf(query.get('to') ?? '', callerNumber, user);
    // Here a refusal is a regular answer with its reason, whereas placing the call turns the same
    // codes into errors.
    if (why) return ok({ data: { allowed: false, why } });
    const mine = callerNumbersOf(user);
    // Without a chosen number the first one counts: the person's own telephone if it is verified,
    // otherwise their first active number.
    const shown = mine.find(({ number }) => number === callerNumber) ?? mine[0];
    return ok({
      data: {
        allowed: true,
        they_see: shown?.mine ? 'own_number' : 'tavio_number',
        number: shown?.number,
      },
    });
  });

  router.signedIn('POST', '/api/phone-calls', async (request) => {
    const body = await request.readJson();
    const order = {
      key: textOf(body.idempotency_key),
      to: textOf(body.to),
      fromLanguage: textOf(body.from_language),
      toLanguage: textOf(body.to_language),
    };
    const { user } = request;
    const { fromLanguage, toLanguage } = order;
    if (!order.key) return refuse(400, 'bad_request');
    const refusal = refusalOf(order.to, textOf(body.caller_number), user);
    // The missing number gets a status and a code of its own, apart from the mistakes in the order
    // itself.
    if (refusal === 'number_required') return refuse(403, 'caller_id_not_verified');
    if (refusal) return refuse(400, refusal);
    if (!isLanguage(fromLanguage) || !isLanguage(toLanguage) || fromLanguage === toLanguage) {
      return refuse(400, 'language_pair_not_supported');
    }
    const device = deviceOf(request);
    const call = phoneCalls.place(device, order);
    // place returns a text instead of a call when it refuses. A repeated order gets the living
    // call, so the answer has the same room with a pass made anew.
    if (call === 'busy') return refuse(409, 'call_in_progress');
    if (call === 'reused') return refuse(409, 'idempotency_key_reused');
    const url = rooms.addressFor(device.host);
    return ok({ data: { room: call.room, token: phoneCalls.passFor(call, user), url } });
  });

  router.signedIn('GET', '/api/phone-calls/:room', ({ user, params }) => {
    // Only the person's newest call is found. It stays available after its end, until they place
    // another.
    const call = phoneCalls.find(user.id, params.room ?? '');
    return call ? ok({ data: describe(call) }) : refuse(404, 'not_found');
  });

  router.signedIn('POST', '/api/phone-calls/:room/hang-up', ({ user, params }) => {
    const call = phoneCalls.find(user.id, params.room ?? '');
    if (!call) return refuse(404, 'not_found');
    phoneCalls.hangUp(call);
    // hangUp changes this same object, so the status read here is the one after it: 'ended' for a
    // living call, still 'not_answered' for one that had failed before.
    return ok({ data: { status: call.status } });
  });
}
