import { callingCodeOf } from './numbers';

/** What is dialled before a national number inside a country, and never from abroad. */
interface TrunkPrefix {
  prefix: string;
  /** Of all dialled digits; with any other length the prefix is a part of the number. */
  length?: number;
}

/** Here a 0 in front is the number's own. */
const WITHOUT_PREFIX = ['IT', 'SM', 'VA', 'CI', 'CG', 'GA', 'BJ', 'BF', 'NE'];
const TRUNK_PREFIXES: Readonly<Record<string, readonly TrunkPrefix[]>> = {
  ...Object.fromEntries(WITHOUT_PREFIX.map((country) => [country, []])),
  RU: [{ prefix: '8', length: 11 }],
  KZ: [{ prefix: '8', length: 11 }],
  BY: [{ prefix: '80', length: 11 }],
  TM: [{ prefix: '8', length: 9 }],
  TJ: [{ prefix: '8', length: 10 }],
  LT: [
    { prefix: '8', length: 9 },
    { prefix: '0', length: 9 },
  ],
  HU: [{ prefix: '06' }],
};
const NORTH_AMERICA: readonly TrunkPrefix[] = [{ prefix: '1', length: 11 }];
const ELSEWHERE: readonly TrunkPrefix[] = [{ prefix: '0' }];

export function stripTrunkPrefix(country: string, digits: string): string {
  const usual = callingCodeOf(country) === '1' ? NORTH_AMERICA : ELSEWHERE;
  const found = (TRUNK_PREFIXES[country] ?? usual).find(
    ({ prefix, length = digits.length }) => digits.startsWith(prefix) && digits.length === length,
  );
  return digits.slice(found?.prefix.length ?? 0);
}
