/*
 * Turns HTTP requests about phone numbers into calls on the number logic and the stored rows, and
 * shapes the answers. The calls for offers, approvals and requirements let a client prepare an
 * order. Papers are uploaded on their own first, and an order or correction then names the ids
 * they got. Calls on a single number go through own, which checks the holder before the handler
 * runs.
 */
import type { Data, PhoneNumber } from '../../data';
import { type Answer, ok, type Router, refuse, type SignedInCall, textOf } from '../../http';
import { findOffer, findPlace, freeNumbers, OFFERS } from './offers';
import { type PhoneNumbers, toWire } from './phoneNumbers';
import { toWire as requirementsToWire } from './requirements';
import { readSettings } from './settings';

const MAX_DOCUMENT_BYTES = 10 * 1024 * 1024;
/**
 * Written as latin1 text, one character for each byte, to match how the upload's start is read.
 */
const DOCUMENT_STARTS = ['%PDF', '\x89PNG', '\xff\xd8\xff'];
/** Lets anybody try out how a refused document is corrected. */
const EXPIRED_NAME = 'caducado';

interface Needs {
  data: Data;
  numbers: PhoneNumbers;
}

export function addPhoneNumberRequests(router: Router, { data, numbers }: Needs): void {
  const { phoneNumbers: rows } = data;

  /** Answers about one of the person's own numbers. */
  const own =
    (answer: (number: PhoneNumber, request: SignedInCall) => Answer | Promise<Answer>) =>
    (request: SignedInCall) => {
      const number = rows.find(Number(request.params.id));
      // An unknown id gives undefined here and so gets the same 404 as another person's number.
      if (number?.owner_id !== request.user.id) return refuse(404, 'not_found');
      return answer(number, request);
    };

  router.signedIn('GET', '/api/phone-numbers/countries', () => {
    // Lists a country once however many offers it has, in the order of OFFERS.
    const countries = [...new Set(OFFERS.map(({ country }) => country))];
    const typesOf = (country: string) =>
      OFFERS.filter((offer) => offer.country === country).map((offer) => ({
        type: offer.type,
        needs_documents: offer.needsDocuments,
        needs_local_address: offer.needsLocalAddress,
        typical_wait: offer.needsDocuments ? 'days' : 'minutes',
      }));
    return ok({ data: countries.map((country) => ({ country, types: typesOf(country) })) });
  });

  router.signedIn('GET', '/api/phone-numbers/available', ({ query }) => {
    const offer = findOffer(query.get('country') ?? '', query.get('type') ?? '');
    if (!offer) return refuse(422, 'type_not_offered');
    // Offers that need no local address ignore near, so it can be left out for them.
    const place = findPlace(offer, query.get('near') ?? '');
    if (!place) return refuse(422, 'near_unknown');
    // A place without names, as for GB mobile, has no locality to show.
    const locality = place.names[0] ?? null;
    // Showing a number doesn't reserve it. Two people may see the same one, and order checks again
    // whether it is held.
    return ok({
      data: freeNumbers(place, rows.isHeld).map((number) => ({ number, locality })),
    });
  });

  router.signedIn('GET', '/api/phone-numbers/approvals', ({ user }) =>
    ok({
      data: rows.approvals(user.id).map(({ country, type, area, approved_at }) => ({
        country,
        type,
        area: area || null,
        approved_at: new Date(approved_at).toISOString(),
      })),
    }),
  );

  router.signedIn('GET', '/api/phone-numbers/requirements', ({ user, query }) => {
    const offer = findOffer(query.get('country') ?? '', query.get('type') ?? '');
    if (!offer) return refuse(422, 'type_not_offered');
    // Takes the area just as order does, so that the approval promised here is the one found
    // there.
    const area = offer.needsLocalAddress ? textOf(query.get('near')) : null;
    return ok({
      data: {
        already_approved: numbers.isApproved(user, offer, area),
        fields: requirementsToWire(offer, {}, query.get('lang') ?? ''),
      },
    });
  });

  router.signedIn('POST', '/api/phone-numbers/documents', async ({ user, readForm }) => {
    const file = (await readForm()).get('file');
    // A form field can also be plain text, which has no size or content to check.
    if (!(file instanceof File) || file.size > MAX_DOCUMENT_BYTES) {
      return refuse(422, 'document_rejected');
    }
    // Four bytes cover the longest of the starts. latin1 keeps each byte as one character, where
    // UTF-8 would replace bytes such as \xff.
    const start = Buffer.from(await file.slice(0, 4).arrayBuffer()).toString('latin1');
    if (!DOCUMENT_STARTS.some((one) => start.startsWith(one))) {
      return refuse(422, 'document_rejected');
    }
    // "DNI Caducado.pdf" matches in lower case. The upload still gets an id, and the mark takes
    // effect when the number is settled.
    const isExpired = file.name.toLowerCase().includes(EXPIRED_NAME);
    return ok({ data: { document_id: rows.addDocument(user.id, isExpired) } });
  });

  router.signedIn('GET', '/api/phone-numbers', ({ user }) =>
    ok({ data: rows.of(user.id).map(toWire) }),
  );

  router.signedIn('POST', '/api/phone-numbers', async ({ user, readJson }) =>
    numbers.order(user, await readJson()),
  );

  router.signedIn(
    'GET',
    '/api/phone-numbers/:id',
    own((number) => ok({ data: toWire(number) })),
  );

  router.signedIn(
    'PATCH',
    '/api/phone-numbers/:id',
    own(async (number, { readJson }) => {
      // A text is the error code of the first step that failed; otherwise these are checked
      // changes, ready to store.
      const changes = readSettings(number, await readJson());
      return typeof changes === 'string' ? refuse(422, changes) : numbers.change(number, changes);
    }),
  );

  // release can be passed without its object, since it doesn't use this.
  router.signedIn('DELETE', '/api/phone-numbers/:id', own(numbers.release));

  router.signedIn(
    'GET',
    '/api/phone-numbers/:id/requirements',
    own((number, { query }) => {
      const offer = findOffer(number.country, number.type);
      const language = query.get('lang') ?? '';
      // Here already_approved speaks of this one number being active, not of the person's
      // approvals as in the call without an id.
      return ok({
        data: {
          already_approved: number.status === 'active',
          status: number.status,
          fields: offer ? requirementsToWire(offer, number.answers, language) : [],
        },
      });
    }),
  );

  // Needs an idempotency_key in the body like an order, and works only while the number is
  // declined.
  router.signedIn(
    'PUT',
    '/api/phone-numbers/:id/requirements',
    own(async (number, { user, readJson }) => numbers.correct(user, number, await readJson())),
  );
}
