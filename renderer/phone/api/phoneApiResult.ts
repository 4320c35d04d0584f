import { logger } from '../../core/log';
import { type ApiResult, asRecord, asTexts, finiteNumber } from '../../core/net';
import { toOneOf } from './fields';
import { type PhoneErrorCode, phoneErrorCodes } from './phoneErrors';

/** The answer of every request about telephones. Requests never throw. */
export type PhoneApiResult<Data> = { ok: true; data: Data } | PhoneApiFailure;

export interface PhoneApiFailure {
  ok: false;
  error: PhoneErrorCode;
  /** The HTTP status; 0 when nothing was asked or no answer came. */
  status: number;
  /** Of "requirements_incomplete" the ids of the missing `fields`; else what the service added. */
  data: unknown;
  /** Seconds. */
  retryAfter: number | null;
}

/** For an answer that never came, or that could not be read. */
export function phoneFailure(error: PhoneErrorCode, status = 0): PhoneApiFailure {
  return { ok: false, error, status, data: null, retryAfter: null };
}

export async function callPhoneApi<Data>(
  request: Promise<ApiResult>,
  parse: (payload: unknown) => Data,
  label: string,
): Promise<PhoneApiResult<Data>> {
  return withoutThrowing(label, async () => {
    const result = await request;
    if (!result.success) return phoneApiFailure(result);
    return { ok: true, data: parse(asRecord(result.data).data) };
  });
}

export async function withoutThrowing<Data>(
  label: string,
  ask: () => Promise<PhoneApiResult<Data>>,
): Promise<PhoneApiResult<Data>> {
  try {
    return await ask();
  } catch (failure) {
    logger.network.warn(`[PhoneNumbers] ${label}:`, failure);
    return phoneFailure('unknown');
  }
}

export function phoneApiFailure({
  status,
  data: body,
}: Pick<ApiResult, 'status' | 'data'>): PhoneApiFailure {
  const fields = asRecord(body);
  const detail = asRecord(fields.data);
  const code = toOneOf(phoneErrorCodes, fields.error) ?? 'unknown';
  const error = status === 404 ? 'not_found' : code;
  return {
    ok: false,
    error,
    status,
    data: error === 'requirements_incomplete' ? missingFields(detail) : (fields.data ?? null),
    retryAfter: finiteNumber(fields.retry_after) ?? finiteNumber(detail.retry_after) ?? null,
  };
}

/** Which fields the service found missing. */
export function missingFieldsOf({ error, data }: PhoneApiFailure): string[] {
  return error === 'requirements_incomplete' ? (data as { fields: string[] }).fields : [];
}

function missingFields({ fields }: Record<string, unknown>): { fields: string[] } {
  return { fields: asTexts(fields) };
}
