/*
 * Turns each request about telephone numbers, the caller's own number and telephone calls into one
 * HTTP request, and its answer into a checked result. Most methods build a path or a body with the
 * service's member names and hand the request with a parser to callPhoneApi, which yields either
 * parsed data or a failure with a code. Methods about one number or one call first pass
 * aboutNumber or aboutCall, which refuse a bad id before a request is made. Nothing is remembered
 * between calls; the idempotency keys come from the caller, who must reuse a key to repeat an
 * order.
 */
import { UPLOAD_TIMEOUT_MS } from '../../core/constants';
import { currentUiLanguage } from '../../core/language';
import { apiClient, asRecord, nonEmptyText, requestService, safeJsonParse } from '../../core/net';
import { getAuthToken } from '../../core/session';
import {
  type CodeChannel,
  isPhoneRoomName,
  parseCallerIdStatus,
  parseDestinationVerdict,
  parsePhoneCallSetup,
  parsePhoneCallStatus,
  parsePhoneCallTicket,
} from './callRecords';
import { toRecords } from './fields';
import {
  isPhoneNumberId,
  type PhoneNumber,
  parseAvailableNumber,
  parseCountryOffer,
  parseNumberApproval,
  parsePhoneNumber,
  parseRequirementsSet,
} from './numberRecords';
import {
  callPhoneApi,
  type PhoneApiResult,
  phoneApiFailure,
  phoneFailure,
  withoutThrowing,
} from './phoneApiResult';
import { watchNumberNotices, watchPhoneCall } from './phoneEvents';

/** Which numbers are looked for; `near` is a place. */
export interface NumberSearch {
  country: string;
  type: string;
  near?: string;
}

export interface NumberOrder extends NumberSearch {
  /** One for each order, however often it is sent. */
  idempotencyKey: string;
  /** Any free one when absent. */
  number?: string;
  requirements?: Record<string, unknown>;
  callerLanguage?: string;
  answerLanguage?: string;
}

/** Null empties a setting; an absent one stays. */
export type NumberChanges = Partial<
  Pick<
    PhoneNumber,
    | 'answerMode'
    | 'forwardTo'
    | 'callerLanguage'
    | 'answerLanguage'
    | 'ringUsers'
    | 'originalVolume'
  >
>;

export interface RequirementsCorrection {
  idempotencyKey: string;
  requirements: Record<string, unknown>;
}

export interface PhoneCallRequest {
  /** One for each call, however often it is sent: the service dials once. */
  idempotencyKey: string;
  to: string;
  fromLanguage: string;
  toLanguage: string;
  fromNumberId?: number;
  callerNumber?: string;
}

const NUMBERS = '/phone-numbers';
/**
 * This path ends with a slash, unlike the other two, so 'confirm' is joined to it without one.
 */
const CALLER_ID = '/caller-id/';
const CALLS = '/phone-calls';
/** Each of them sends a code, or spends one of few attempts. */
const ONCE = { retry: false } as const;
/** A window that closes in the middle of a call still ends it. */
const ALSO_WITHOUT_PAGE = { keepalive: true } as const;

/** The service's telephone numbers, and calls to ordinary telephones. */
export const PhoneNumbersApi = {
  listCountries: () =>
    callPhoneApi(apiClient.get(`${NUMBERS}/countries`), listOf(parseCountryOffer), 'countries'),

  listAvailable({ country, type, near }: NumberSearch) {
    const path = `${NUMBERS}/available${phoneQuery({ country, type, near })}`;
    return callPhoneApi(apiClient.get(path), listOf(parseAvailableNumber), 'available');
  },

  getRequirements({ country, type, near }: NumberSearch) {
    // The service gets the bare language: 'es-ES' is sent as 'es', and an empty language as 'en'.
    const lang = currentUiLanguage().split('-')[0] || 'en';
    const path = `${NUMBERS}/requirements${phoneQuery({ country, type, near, lang })}`;
    return callPhoneApi(apiClient.get(path), parseRequirementsSet, 'requirements');
  },

  // The file goes out as form data through requestService rather than apiClient, so this method
  // does itself what callPhoneApi does for the others: it unwraps the answer and maps refusals.
  // Running inside withoutThrowing, a timeout or a broken connection that throws ends as the
  // failure 'unknown'.
  uploadDocument(file: Blob, fileName: string): Promise<PhoneApiResult<{ documentId: string }>> {
    return withoutThrowing('upload', async () => {
      const token = getAuthToken();
      // Nothing is sent without a token; the 401 is made here, so that callers see the status of
      // somebody who is not signed in.
      if (!token) return phoneFailure('unknown', 401);
      const body = new FormData();
      body.append('file', file, fileName);
      const response = await requestService(`${NUMBERS}/documents`, {
        method: 'POST',
        body,
        token,
        timeoutMs: UPLOAD_TIMEOUT_MS,
      });
      const { ok, status } = response;
      // The body is read before the status is judged, because a refusal carries its error code
      // there too.
      const answer = asRecord(safeJsonParse(await response.text()));
      if (!ok) return phoneApiFailure({ status, data: answer });
      const documentId = nonEmptyText(asRecord(answer.data).document_id);
      // An accepted upload whose answer names no document is a failure that keeps the real status,
      // since an order could not refer to the document.
      return documentId ? { ok: true, data: { documentId } } : phoneFailure('unknown', status);
    });
  },

  orderNumber(order: NumberOrder) {
    const { idempotencyKey, country, type, requirements } = order;
    // Empty texts from a form become undefined here, so '' is not sent as if it were a chosen
    // number, place or language.
    const body = {
      idempotency_key: idempotencyKey,
      country,
      type,
      number: order.number || undefined,
      near: order.near || undefined,
      requirements,
      caller_language: order.callerLanguage || undefined,
      answer_language: order.answerLanguage || undefined,
    };
    return callPhoneApi(apiClient.post(NUMBERS, body), parsePhoneNumber, 'order');
  },

  listNumbers: () => callPhoneApi(apiClient.get(NUMBERS), listOf(parsePhoneNumber), 'list'),

  getNumber: (id: number) =>
    aboutNumber(id, (path) => callPhoneApi(apiClient.get(path), parsePhoneNumber, 'number')),

  updateNumber(id: number, changes: NumberChanges) {
    // Values pass as they are, without the '|| undefined' of orderNumber: null has to reach the
    // service to empty a setting, and a volume of 0 must not be lost. A setting that is absent
    // from changes is undefined here.
    const body = {
      answer_mode: changes.answerMode,
      forward_to: changes.forwardTo,
      caller_language: changes.callerLanguage,
      answer_language: changes.answerLanguage,
      ring_users: changes.ringUsers,
      original_volume: changes.originalVolume,
    };
    return aboutNumber(id, (path) =>
      callPhoneApi(apiClient.patch(path, body), parsePhoneNumber, 'update'),
    );
  },

  releaseNumber: (id: number) =>
    aboutNumber(id, (path) => callPhoneApi(apiClient.delete(path), parseStatusWord, 'release')),

  getNumberRequirements: (id: number) =>
    aboutNumber(id, (path) =>
      callPhoneApi(
        apiClient.get(`${path}/requirements`),
        parseRequirementsSet,
        'number requirements',
      ),
    ),

  correctRequirements(id: number, correction: RequirementsCorrection) {
    const { idempotencyKey, requirements } = correction;
    // The key and the requirements are the whole body; the number is named by the path alone.
    const body = { idempotency_key: idempotencyKey, requirements };
    return aboutNumber(id, (path) =>
      callPhoneApi(apiClient.put(`${path}/requirements`, body), parsePhoneNumber, 'correct'),
    );
  },

  listApprovals: () =>
    callPhoneApi(apiClient.get(`${NUMBERS}/approvals`), listOf(parseNumberApproval), 'approvals'),

  getCallerId: () => callPhoneApi(apiClient.get(CALLER_ID), parseCallerIdStatus, 'caller id'),

  sendCallerIdCode(phone: string, channel: CodeChannel) {
    // The third argument turns off repeating: a lost answer is reported to the caller, who decides
    // whether to ask for another code.
    const request = apiClient.post(CALLER_ID, { phone, channel }, ONCE);
    return callPhoneApi(request, parseCallerIdStatus, 'caller id');
  },

  confirmCallerId(phone: string, code: string) {
    const request = apiClient.post(`${CALLER_ID}confirm`, { phone, code }, ONCE);
    return callPhoneApi(request, parseCallerIdStatus, 'caller id confirm');
  },

  removeCallerId: () =>
    callPhoneApi(apiClient.delete(CALLER_ID, ONCE), parseCallerIdStatus, 'caller id remove'),

  async startPhoneCall(request: PhoneCallRequest, repeatUntil?: AbortSignal) {
    const { fromNumberId } = request;
    // The id travels in the body and not in the path, so aboutNumber does not cover it and the
    // check stands here. An absent id is allowed, while 0, 1.5 or 2 ** 53 ends as bad_request with
    // status 0.
    if (fromNumberId !== undefined && !isPhoneNumberId(fromNumberId)) {
      return phoneFailure('bad_request');
    }
    const body = {
      idempotency_key: request.idempotencyKey,
      to: request.to,
      from_language: request.fromLanguage,
      to_language: request.toLanguage,
      from_number_id: fromNumberId,
      caller_number: request.callerNumber || undefined,
    };
    // Unlike the requests for codes, this one may be repeated by the client, because the body with
    // its key stays the same. The result can be ok with null data when the answer holds no
    // complete ticket.
    return callPhoneApi(
      apiClient.post(CALLS, body, { repeatUntil }),
      parsePhoneCallTicket,
      'phone call',
    );
  },

  getCallSetup: () =>
    callPhoneApi(apiClient.get(`${CALLS}/setup`), parsePhoneCallSetup, 'call setup'),

  checkDestination(to: string, callerNumber?: string) {
    // The query encodes the plus sign, so '+34612345678' goes out as 'to=%2B34612345678'; a bare
    // plus would be read as a space.
    const path = `${CALLS}/destination${phoneQuery({ to, caller_number: callerNumber })}`;
    return callPhoneApi(apiClient.get(path), parseDestinationVerdict, 'destination');
  },

  getPhoneCall: (room: string) =>
    aboutCall(room, (path) =>
      callPhoneApi(apiClient.get(path), parseKnownStatus, 'phone call status'),
    ),

  // The answer's status word is '' when the service gives none, and hanging up still counts as
  // done.
  hangUpPhoneCall: (room: string) =>
    aboutCall(room, (path) =>
      callPhoneApi(
        apiClient.post(`${path}/hang-up`, {}, ALSO_WITHOUT_PAGE),
        parseStatusWord,
        'hang up',
      ),
    ),

  watchPhoneCall,
  watchNumberNotices,
};

export type PhoneNumbersApi = typeof PhoneNumbersApi;

/**
 * Takes a function instead of a finished request, because building the request would already start
 * it. With id 12 the function gets '/phone-numbers/12'; with 0 it is not called and the answer is
 * bad_request.
 */
async function aboutNumber<Data>(
  id: number,
  ask: (path: string) => Promise<PhoneApiResult<Data>>,
): Promise<PhoneApiResult<Data>> {
  return isPhoneNumberId(id) ? ask(`${NUMBERS}/${id}`) : phoneFailure('bad_request');
}

/**
 * The room is put into the path without encoding, so its name must be checked first:
 * '../caller-id' would otherwise lead to a different address. A refused name gives bad_request,
 * and nothing is asked.
 */
async function aboutCall<Data>(
  room: string,
  ask: (path: string) => Promise<PhoneApiResult<Data>>,
): Promise<PhoneApiResult<Data>> {
  return isPhoneRoomName(room) ? ask(`${CALLS}/${room}`) : phoneFailure('bad_request');
}

/** Without the members that hold nothing. */
function phoneQuery(members: Record<string, string | undefined>): string {
  // Both undefined and '' count as nothing. For country 'ES', type 'local' and no near the result
  // is '?country=ES&type=local'; with no member left it is '', without a question mark.
  const given = Object.entries(members).filter((member): member is [string, string] =>
    Boolean(member[1]),
  );
  return given.length > 0 ? `?${new URLSearchParams(given)}` : '';
}

/**
 * Makes a parser for a whole list out of one for a single entry, in the shape that callPhoneApi
 * expects. An entry that its parser turns down is meant to give null and not to throw, since
 * throwing would fail the whole list.
 */
function listOf<Item>(parse: (entry: unknown) => Item | null) {
  return (payload: unknown) => toRecords(payload, parse);
}

function parseStatusWord(payload: unknown): { status: string } {
  // An unreadable answer gives '' and no failure, because the request itself has succeeded by
  // then.
  return { status: nonEmptyText(asRecord(payload).status) ?? '' };
}

/** A call whose state nobody can read was dialled all the same. */
function parseKnownStatus(payload: unknown) {
  return parsePhoneCallStatus(payload) ?? { status: 'ringing' as const, reason: null, sides: null };
}
