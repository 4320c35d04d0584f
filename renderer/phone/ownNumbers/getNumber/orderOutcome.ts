import {
  missingFieldsOf,
  type PhoneApiResult,
  type PhoneErrorCode,
  type PhoneNumber,
} from '../../api';

export type OrderOutcome =
  | { next: 'done'; number: PhoneNumber | null }
  | { next: 'pick_again'; because: 'number_taken' }
  | { next: 'fix_requirements'; missing: string[] }
  /** The service may have taken the order: only the same key is safe to send again. */
  | { next: 'retry_same_key'; code: PhoneErrorCode }
  | { next: 'stop'; code: PhoneErrorCode };

/** Where the answer to an order leads. */
export function orderOutcome(answer: PhoneApiResult<PhoneNumber | null>): OrderOutcome {
  if (answer.ok) return { next: 'done', number: answer.data };
  const { error: code, status } = answer;
  switch (code) {
    case 'number_taken':
      return { next: 'pick_again', because: code };
    case 'requirements_incomplete':
      return { next: 'fix_requirements', missing: missingFieldsOf(answer) };
    case 'provider_unavailable':
    case 'request_in_progress':
      return { next: 'retry_same_key', code };
    case 'unknown':
      return { next: status === 0 || status >= 500 ? 'retry_same_key' : 'stop', code };
    default:
      return { next: 'stop', code };
  }
}
