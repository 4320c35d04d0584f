import { countryCallingCodes, preferredCountryByCode } from './countryCallingCodes';

const E164 = /^\+[1-9]\d{6,14}$/;
const LONGEST_CALLING_CODE = 3;
const DIGITS_IN_GROUP = 3;

/** A whole international number, such as "+34612345678". */
export function isE164(text: string): boolean {
  return E164.test(text);
}

export function callingCodeOf(country: string): string | null {
  return countryCallingCodes[country] ?? null;
}

/** The country whose calling code begins the number; null when there is none. */
export function countryOfNumber(number: string, preferred = preferredCountryByCode): string | null {
  const digits = number.replace(/^\+/, '');
  for (let length = LONGEST_CALLING_CODE; length > 0; length -= 1) {
    const code = digits.slice(0, length);
    const found = Object.keys(countryCallingCodes).find(
      (country) => countryCallingCodes[country] === code,
    );
    if (found) return preferred[code] ?? found;
  }
  return null;
}

/** `preferred` stays the country when it shares the number's calling code. */
export function splitE164(
  number: string,
  preferred?: string,
): { country: string; national: string } | null {
  const found = countryOfNumber(number);
  const code = found && callingCodeOf(found);
  if (!code) return null;
  const country = preferred && callingCodeOf(preferred) === code ? preferred : found;
  return { country, national: number.replace(/^\+/, '').slice(code.length) };
}

/** "612345678" as "612 345 678". No group has a single digit. */
export function groupDigits(text: string): string {
  const groups = text.match(new RegExp(`\\d{1,${DIGITS_IN_GROUP}}`, 'g')) ?? [];
  const last = groups.at(-1);
  if (groups.length > 1 && last?.length === 1) groups.splice(-2, 2, `${groups.at(-2)}${last}`);
  return (text.startsWith('+') ? '+' : '') + groups.join(' ');
}

/** For the middle of a sentence: the number stays in one piece, and in its order beside Arabic words. */
export function phoneNumberInText(number: string | null | undefined): string {
  return `\u2066${formatPhoneNumber(number).replaceAll(' ', '\u00a0')}\u2069`;
}

/** For people to read; a text without a known calling code stays as it is. */
export function formatPhoneNumber(number: string | null | undefined): string {
  if (!number) return '';
  const parts = splitE164(number);
  if (!parts) return number;
  return `+${callingCodeOf(parts.country)} ${groupDigits(parts.national)}`;
}
