import { asRecord } from '../../core/net';

/** The service has had several names for it. The first that says something counts. */
const FLAGS = ['is_verified', 'isVerified', 'email_verified', 'emailVerified', 'verified'];
const YES: unknown[] = [true, 1, '1'];
const NO: unknown[] = [false, 0, '0'];

/** Reads the user object as the service sent it. */
export function emailVerifiedState(user: unknown): 'si' | 'no' | 'no_se_sabe' {
  const fields = asRecord(user);
  const values = FLAGS.map((flag) => fields[flag]);
  const deciding = values.find((value) => YES.includes(value) || NO.includes(value));
  if (deciding === undefined) return 'no_se_sabe';
  return YES.includes(deciding) ? 'si' : 'no';
}
