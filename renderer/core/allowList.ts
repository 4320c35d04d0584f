import { ALLOW_LISTED_ACCOUNTS } from './constants';

/** Whether the person may use phone numbers and calls by the assistant. */
export function isAllowListedAccount(userId: string | null | undefined): boolean {
  return Boolean(userId && ALLOW_LISTED_ACCOUNTS.has(userId));
}
