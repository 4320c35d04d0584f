import { toPlainDigits } from '../helpers';
import { callingCodeOf, groupDigits, isE164, splitE164 } from './numbers';
import { stripTrunkPrefix } from './trunkPrefixes';

/** No telephone number is longer. */
export const MAX_DIAL_DIGITS = 15;
/** After a "+", fewer digits may still become another country's code. */
const COUNTRY_SWITCH_MIN_DIGITS = 4;

/** What a dial field holds: digits, or a "+" and digits. Blanks are only shown. */
export interface Dialled {
  dialed: string;
  country: string;
}

/** The keys of a telephone with their letters. */
export const dialPadKeys: readonly (readonly [key: string, letters: string])[] = [
  ['1', ''],
  ['2', 'ABC'],
  ['3', 'DEF'],
  ['4', 'GHI'],
  ['5', 'JKL'],
  ['6', 'MNO'],
  ['7', 'PQRS'],
  ['8', 'TUV'],
  ['9', 'WXYZ'],
  ['*', ''],
  ['0', '+'],
  ['#', ''],
];

/** No number of North America begins so: it is what is left of "011" or "0011", which some dial for a "+". */
const FOREIGN_EXIT_CODE = /^\+1[01]/;

/** People write numbers in brackets, behind "tel:", and copy invisible marks along with them. */
function readDigits(text: string): string {
  const written = toPlainDigits(text);
  return (/^\D*[+\uff0b]/.test(written) ? '+' : '') + written.replace(/\D/g, '');
}

export function cleanDialInput(text: string): string {
  const dialled = readDigits(text);
  return dialled.slice(0, MAX_DIAL_DIGITS + (dialled.startsWith('+') ? 1 : 0));
}

/** Keys that no telephone number holds change nothing. */
export function appendDialKey(dialed: string, key: string): string {
  if (key === '+') return dialed || '+';
  return /^\d$/.test(key) ? cleanDialInput(dialed + key) : dialed;
}

/** How many of the characters that count lie before the caret. */
export function dialCountBefore(text: string, caret: number): number {
  return cleanDialInput(text.slice(0, caret)).length;
}

/** Where the caret stands behind so many of the characters that count. */
export function caretForDialCount(text: string, count: number): number {
  let caret = 0;
  for (let left = count; left > 0 && caret < text.length; caret += 1) {
    if (text[caret] !== ' ') left -= 1;
  }
  return caret;
}

/** An extension, or a note behind it, would become a part of the number. */
export function holdsMoreThanNumber(written: string): boolean {
  return /\p{Nd}.*[\p{L},;#]/su.test(written);
}

/** The whole international number that somebody means who writes this in a country. */
export function toE164(country: string, written: string): string | null {
  if (holdsMoreThanNumber(written)) return null;
  // Nor does the beginning of two numbers make one.
  const cleaned = readDigits(written);
  const international = toInternational(cleaned);
  const { country: meant, national } = international
    ? (splitE164(international, country) ?? { country: '', national: '' })
    : { country, national: cleaned };
  const number = `+${callingCodeOf(meant)}${stripTrunkPrefix(meant, national)}`;
  return isE164(number) && !FOREIGN_EXIT_CODE.test(number) ? number : null;
}

/** Where no country is chosen: a number that tells its own. */
export const normalizeE164 = (written: string): string | null => toE164('', written);

/**
 * What a dial field holds after an edit of its shown text. The code of an international number moves
 * into the country. `caret` counts like `dialCountBefore`; without one the edit was at the end.
 */
export function normalizeDialInput(
  text: string,
  dialed: string,
  country: string,
  caret?: number,
  forward = false,
): Dialled {
  const cleaned = cleanDialInput(text);
  if (cleaned === dialed && text.length < groupDigits(dialed).length) {
    // Only a blank went, which the field puts back: whoever deletes means the digit beside it.
    const at = Math.min(caret ?? dialed.length, dialed.length) - (forward ? 0 : 1);
    return { dialed: at < 0 ? dialed : dialed.slice(0, at) + dialed.slice(at + 1), country };
  }
  const form = toInternational(cleaned) ?? '';
  // A code that is being typed before digits that are there already isn't whole yet.
  const typed = form.length - Math.max(0, cleaned.length - (caret ?? cleaned.length));
  if (typed > COUNTRY_SWITCH_MIN_DIGITS) {
    const parts = splitE164(form, country);
    if (parts) return { dialed: parts.national, country: parts.country };
  }
  return { dialed: cleaned, country };
}

function toInternational(cleaned: string): string | null {
  if (cleaned.startsWith('+')) return cleaned;
  return cleaned.startsWith('00') ? `+${cleaned.slice(2)}` : null;
}
