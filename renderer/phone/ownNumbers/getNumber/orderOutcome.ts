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
  /** The service may have the order, from now or from before: only the same key is safe to send again. */
  | { next: 'retry_same_key'; code: PhoneErrorCode; mayBeTaken: boolean }
  | { next: 'stop'; code: PhoneErrorCode };

/** Refusals of the order itself. Any other may follow an order that was taken, and whose answer was lost. */
const ABOUT_THE_ORDER: readonly PhoneErrorCode[] = [
  'bad_request',
  'idempotency_key_reused',
  'country_not_offered',
  'type_not_offered',
  'document_rejected',
  'address_outside_area',
  'near_unknown',
  'language_pair_not_supported',
];

/** Where the answer to an order leads. */
export function orderOutcome(answer: PhoneApiResult<PhoneNumber | null>): OrderOutcome {
  if (answer.ok) return { next: 'done', number: answer.data };
  const { error: code, status } = answer;
  switch (code) {
    case 'number_taken':
      return { next: 'pick_again', because: code };
    case 'requirements_incomplete':
      return { next: 'fix_requirements', missing: missingFieldsOf(answer) };
    default: {
      if (ABOUT_THE_ORDER.includes(code)) return { next: 'stop', code };
      const mayBeTaken = status === 0 || status >= 500 || code === 'request_in_progress';
      return { next: 'retry_same_key', code, mayBeTaken };
    }
  }
}
