import { type Answer, ok, refuse } from '../http';

/** The calls of the meetings are answered in an envelope of their own. */
export function succeed(data: object = {}): Answer {
  return ok({ success: true, data });
}

export function fail(status: number, error: string): Answer {
  return refuse(status, error, { success: false });
}

export const NOT_FOUND = fail(404, 'NOT_FOUND');
export const FORBIDDEN = fail(403, 'UNAUTHORIZED');
