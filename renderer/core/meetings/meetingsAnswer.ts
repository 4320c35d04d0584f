/*
 * Turns raw results of requests into the MeetingsResult that callers get. Both askFor and tell
 * await the request and pass it to readMeetingsAnswer, which separates refusals from payloads;
 * failures then go through meetingFailure, which logs them and makes sure they have a code. They
 * differ in silence: askFor treats an answer without a usable payload as a failure, tell as done.
 */
import { logger } from '../log';
import { type ApiResult, asRecord, isVerdict, nonEmptyText } from '../net';
import type { MeetingsResult } from './meetingsAdapter';
import type { WireObject } from './toMeetingRecords';

const BAD_RESPONSE = 'MEETING_BAD_RESPONSE';
const REQUEST_FAILED = 'MEETING_REQUEST_FAILED';

type Refusal = Pick<MeetingsResult, 'error' | 'message' | 'unanswered'>;
/**
 * Checking success tells the compiler whether there is a payload or a refusal.
 */
type MeetingsAnswer = { success: true; payload: WireObject } | ({ success: false } & Refusal);

interface AnswerOptions {
  /** The operation is done also when the service answers nothing about it. */
  permitirVacio?: boolean;
}

/** The one way to take the service's answers apart. */
export function readMeetingsAnswer(
  result: ApiResult,
  { permitirVacio = false }: AnswerOptions = {},
): MeetingsAnswer {
  const { success, data, error } = result;
  const body = asRecord(data);
  const code = nonEmptyText(body.error);
  const message = nonEmptyText(body.message);
  if (!success) {
    // The code in the body is more exact than the error of the request, so it comes first.
    const failure = { success, error: code ?? error, message };
    // Without a verdict from the service the operation may have taken effect, which callers must
    // be able to tell from a refusal.
    return isVerdict(result) ? failure : { ...failure, unanswered: true };
  }
  // A request that went through can still carry a refusal in its body.
  if (body.success === false) return { success: false, error: code, message };
  // The payload may be wrapped in data or be the body itself: {data: {id: 1}} and {id: 1} both
  // give {id: 1}.
  const payload = body.data ?? data;
  // Arrays pass as well, so a reader must be ready for a bare list.
  if (typeof payload === 'object' && payload !== null) return { success: true, payload };
  return permitirVacio ? { success: true, payload: {} } : { success: false, error: BAD_RESPONSE };
}

/** For an operation whose answer matters; `read` answers null for one that can't be used. */
export async function askFor<Data>(
  request: Promise<ApiResult>,
  read: (payload: WireObject) => Data | null,
): Promise<MeetingsResult<Data>> {
  const answer = readMeetingsAnswer(await request);
  if (!answer.success) return meetingFailure(answer);
  const data = read(answer.payload);
  // Only null means unusable; an empty list is a valid result.
  return data === null ? { success: false, error: BAD_RESPONSE } : { success: true, data };
}

/** For an operation that is only done or refused. */
export async function tell(request: Promise<ApiResult>): Promise<MeetingsResult> {
  const answer = readMeetingsAnswer(await request, { permitirVacio: true });
  return answer.success ? { success: true } : meetingFailure(answer);
}

/**
 * Null and a missing member are treated alike. A reader can hand the null on, and askFor makes a
 * bad response of it.
 */
export function requireAnswerMember(payload: WireObject, name: string): WireObject | null {
  const member = payload[name] ?? null;
  if (member === null) logger.general.warn(`[MeetingsApi] La respuesta no traía "${name}"`);
  return member;
}

function meetingFailure({ error, message, unanswered }: Refusal) {
  const code = error || REQUEST_FAILED;
  logger.general.warn(`[MeetingsApi] ${code}${message ? `: ${message}` : ''}`);
  // The key unanswered appears only when it is set.
  return { success: false, error: code, message, ...(unanswered && { unanswered }) };
}
