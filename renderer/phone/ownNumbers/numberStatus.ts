const NUMBER_STATUSES = [
  'awaiting_documents',
  'documents_review',
  'ordering',
  'active',
  'declined',
  'suspended',
  'released',
  'failed',
] as const;

export type NumberStatus = (typeof NUMBER_STATUSES)[number];

const REASONS = [
  'documents_declined',
  'documents_expired',
  'address_mismatch',
  'no_numbers_left',
  'provider_error',
] as const;

export type NumberReason = (typeof REASONS)[number] | 'other';

/** A state that this version doesn't know is one on the way to a number. */
export function normalizeNumberStatus(status: string | null | undefined): NumberStatus {
  return NUMBER_STATUSES.find((known) => known === status) ?? 'ordering';
}

export function numberReasonCode(reason: string | null | undefined): NumberReason | null {
  if (!reason) return null;
  return REASONS.find((known) => known === reason) ?? 'other';
}

/** What the person can do for a number that isn't theirs yet. */
export function numberStatusAction(status: NumberStatus): 'complete' | 'correct' | null {
  if (status === 'awaiting_documents') return 'complete';
  return status === 'declined' ? 'correct' : null;
}
