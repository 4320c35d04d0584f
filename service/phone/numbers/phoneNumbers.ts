/*
 * Takes a phone number through its states. An order starts as ordering or documents_review, and a
 * timer settles it as active or declined; a declined number can be corrected and goes back to
 * review, and an active one can be released. order and correct both run inside once, which ties
 * the work to an idempotency key and starts the timer. The state of each paper is stored with the
 * number, and settle draws the verdict from it.
 */
import { createHash } from 'node:crypto';
import type { Data, PhoneNumber, RequirementStates, User } from '../../data';
import { type Answer, isRecord, ok, refuse, textOf } from '../../http';
import type { Events } from '../../sockets';
import { findOffer, findPlace, freeNumbers, isNumberOf, type Offer } from './offers';
import { findMissing, requirementsOf } from './requirements';
import { ANSWER_MODES } from './settings';

/** How long an order or a review takes here, where nobody has to be asked. */
const SETTLE_TIME_MS = 1500;

export type PhoneNumbers = ReturnType<typeof createPhoneNumbers>;

/** The numbers that people hold: ordering them, the papers they need, and giving them back. */
export function createPhoneNumbers({ data, events }: { data: Data; events: Events }) {
  const { phoneNumbers: rows, together } = data;
  // Holds the timers that haven't fired, so that close can cancel them.
  const timers = new Set<NodeJS.Timeout>();

  /** What was under way when the service ended goes on. */
  for (const id of rows.unsettled()) settleLater(id);

  function settleLater(id: number): void {
    const timer = setTimeout(() => {
      timers.delete(timer);
      settle(id);
    }, SETTLE_TIME_MS);
    timers.add(timer);
  }

  function settle(id: number): void {
    // Time has passed since the timer was set, so the row is read again. One that is gone or
    // already settled is left alone.
    const number = rows.find(id);
    if (number?.status !== 'ordering' && number?.status !== 'documents_review') return;
    const answers: RequirementStates = {};
    // With holder "given" and identity "expired", holder becomes accepted and identity declined,
    // which declines the number. An order without papers has nothing to decline and becomes
    // active.
    for (const [field, state] of Object.entries(number.answers)) {
      answers[field] = state === 'expired' ? 'declined' : 'accepted';
    }
    const isDeclined = Object.values(answers).includes('declined');
    together(() => {
      rows.update(id, {
        answers,
        status: isDeclined ? 'declined' : 'active',
        reason: isDeclined ? 'documents_expired' : null,
      });
      // Only a passed review earns an approval, which spares later orders of the same country,
      // type and area the papers.
      if (!isDeclined && number.status === 'documents_review') rows.approve(number);
    });
    // Told after the update, so that a client asking at once finds the new status.
    tellChange(number);
  }

  function tellChange({ id, owner_id }: PhoneNumber): void {
    // Carries only the id; the client has to fetch the number to learn what changed.
    const notice = { type: 'number_changed', phone_number_id: id };
    events.calls([owner_id], 'phone_number.notice', notice);
    events.messaging([owner_id], 'phone_number.notice', notice);
  }

  // An offer without an area is compared as the empty string. The text must match exactly: an
  // approval for "Hamburg" isn't found for "Hamburgo".
  function isApproved(user: User, offer: Offer, area: string | null): boolean {
    return rows
      .approvals(user.id)
      .some(
        (one) =>
          one.country === offer.country && one.type === offer.type && one.area === (area ?? ''),
      );
  }

  /**
   * Does the work once for each key. Who repeats a request, because its answer got lost, is told how
   * the number stands that the first one was about.
   */
  function once(
    user: User,
    body: Record<string, unknown>,
    work: () => { id: number } | Answer,
  ): Answer {
    // The key stays out of the hash, which covers only what was asked for.
    const { idempotency_key, ...content } = body;
    const key = textOf(idempotency_key);
    if (!key) return refuse(400, 'bad_request');
    // The hash follows the order of the fields as sent, so a repeat must send the same body, not
    // just equal values.
    const contentHash = createHash('sha256').update(JSON.stringify(content)).digest('hex');
    // Lookup, work and record run without an await between them, so two requests with one key
    // can't both find it unused.
    return together(() => {
      const earlier = rows.findOrder(user.id, key);
      if (earlier && earlier.content_hash !== contentHash) {
        return refuse(409, 'idempotency_key_reused');
      }
      const done = earlier ? { id: earlier.phone_number_id } : work();
      // Only an Answer has a status here, so this is a refusal. It isn't recorded, and the key can
      // be used again with better content.
      if ('status' in done) return done;
      // A repeat must neither add a second record nor start another timer.
      if (!earlier) {
        rows.addOrder(user.id, key, { content_hash: contentHash, phone_number_id: done.id });
        settleLater(done.id);
      }
      return answerWith(done.id);
    });
  }

  /** How the given answers stand, or why they can't be taken. */
  function readAnswers(
    user: User,
    offer: Offer,
    area: string | null,
    { given, known }: { given: unknown; known: RequirementStates },
  ): RequirementStates | Answer {
    const answers = isRecord(given) ? given : {};
    // Papers accepted earlier aren't asked for again. A first order knows of none, so everything
    // is open.
    const open = requirementsOf(offer).filter(({ id }) => known[id] !== 'accepted');
    const fields = findMissing(open, answers);
    if (fields.length > 0) return refuse(422, 'requirements_incomplete', { data: { fields } });
    // Works on a copy, so that a refusal further down leaves the stored answers as they were.
    const states = { ...known };
    for (const { id, kind, same_area_as_number } of open) {
      const answer = isRecord(answers[id]) ? answers[id] : {};
      states[id] = 'given';
      if (kind === 'document') {
        // Searched together with the user's id, so a paper counts only for the person who uploaded
        // it.
        const document = rows.findDocument(textOf(answer.document_id), user.id);
        if (!document) return refuse(422, 'document_rejected');
        // Not refused here: the number goes into review, and settle declines it.
        if (document.is_expired) states[id] = 'expired';
      }
      if (same_area_as_number) {
        const wanted = findPlace(offer, area ?? '');
        const places = [answer.city, answer.postal_code].map((text) =>
          findPlace(offer, textOf(text)),
        );
        // Compares the place entries themselves, so different names of one city agree. Either the
        // city or the postal code is enough: for "Hamburgo", 20095 matches through its start 20.
        if (!places.includes(wanted)) return refuse(422, 'address_outside_area');
      }
    }
    return states;
  }

  function answerWith(id: number): Answer {
    const number = rows.find(id);
    return number ? ok({ data: toWire(number) }) : refuse(404, 'not_found');
  }

  return {
    isApproved,

    order(user: User, body: Record<string, unknown>): Answer {
      return once(user, body, () => {
        const offer = findOffer(textOf(body.country), textOf(body.type));
        if (!offer) return refuse(422, 'type_not_offered');
        const area = offer.needsLocalAddress ? textOf(body.near) : null;
        const place = findPlace(offer, area ?? '');
        if (!place) return refuse(422, 'near_unknown');
        const wanted = textOf(body.number);
        // Without a wish the first free number is taken. If the place has none left, this is
        // undefined and refused below.
        const number = wanted || freeNumbers(place, rows.isHeld)[0];
        // A wished number comes from the client, so it must belong to the place's run and still be
        // free.
        if (!number || !isNumberOf(place, number) || rows.isHeld(number)) {
          return refuse(409, 'number_taken');
        }
        const needsReview = offer.needsDocuments && !isApproved(user, offer, area);
        const answers = needsReview
          ? readAnswers(user, offer, area, { given: body.requirements, known: {} })
          : {};
        if (isAnswer(answers)) return answers;
        const { country, type } = offer;
        const status = needsReview ? 'documents_review' : 'ordering';
        return {
          id: rows.add({ owner_id: user.id, number, country, type, area, status, answers }),
        };
      });
    },

    correct(user: User, number: PhoneNumber, body: Record<string, unknown>): Answer {
      return once(user, body, () => {
        const offer = findOffer(number.country, number.type);
        // A repeated correction doesn't come this far, since once answers it before the work runs.
        if (number.status !== 'declined' || !offer) return refuse(409, 'not_correctable');
        const taken = { given: body.requirements, known: number.answers };
        const answers = readAnswers(user, offer, number.area, taken);
        if (isAnswer(answers)) return answers;
        rows.update(number.id, { status: 'documents_review', reason: null, answers });
        return { id: number.id };
      });
    },

    /** Takes only what was checked. */
    change(number: PhoneNumber, changes: Parameters<typeof rows.update>[1]): Answer {
      if (number.status !== 'active') return refuse(409, 'not_configurable');
      rows.update(number.id, changes);
      tellChange(number);
      return answerWith(number.id);
    },

    /** Who asks again, because the answer got lost, hears that it is done. */
    release(number: PhoneNumber): Answer {
      if (number.status !== 'active' && number.status !== 'released') {
        return refuse(409, 'not_releasable');
      }
      // A second release succeeds without another update or notice.
      if (number.status === 'active') {
        rows.update(number.id, { status: 'released' });
        tellChange(number);
      }
      return ok({ data: { status: 'released' } });
    },

    // Numbers still waiting keep their status and are taken up by the next createPhoneNumbers.
    close(): void {
      for (const timer of timers) clearTimeout(timer);
    },
  };
}

export function toWire(number: PhoneNumber) {
  const { owner_id, answers, ...told } = number;
  // The row holds its number from the order on, but it is shown only while active.
  const isActive = number.status === 'active';
  return {
    ...told,
    number: isActive ? number.number : null,
    answer_modes: isActive ? ANSWER_MODES : [],
    ring_users: [owner_id],
  };
}

/**
 * RequirementStates holds texts, so a numeric status can only be that of an Answer.
 */
function isAnswer(value: RequirementStates | Answer): value is Answer {
  return typeof value.status === 'number';
}
