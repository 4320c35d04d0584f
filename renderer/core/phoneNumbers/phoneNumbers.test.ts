/*
 * Checks how the leading digits of a number lead to its country, how the rest is grouped for
 * people, and which texts pass for whole numbers or flags.
 */
import { expect, it } from 'vitest';
import {
  countryCallingCodes,
  countryOfNumber,
  flagEmoji,
  formatPhoneNumber,
  isE164,
  splitE164,
} from '.';

it('knows the calling code of every country', () => {
  const codes = Object.values(countryCallingCodes);
  expect([codes.length, new Set(codes).size]).toEqual([243, 205]);
  expect(codes.every((code) => /^[1-9]\d{0,2}$/.test(code))).toBe(true);
});

// The ten national digits of the Italian number split into 3, 3, 3 and 1; the lone last digit
// joins its neighbour, hence "234 5678".
it.each([
  ['+34612345678', 'ES', '+34 612 345 678'],
  ['+12125550123', 'US', '+1 212 555 0123'],
  ['+390612345678', 'IT', '+39 061 234 5678'],
  ['+77012345678', 'RU', '+7 701 234 5678'],
  ['+3581234', 'FI', '+358 1234'],
  ['+999123456', null, '+999123456'],
])('shows %s of %s as %s', (number, country, text) => {
  expect([countryOfNumber(number), formatPhoneNumber(number)]).toEqual([country, text]);
});

it('keeps a country that shares the code, and no other', () => {
  expect(splitE164('+16135550123', 'CA')).toEqual({ country: 'CA', national: '6135550123' });
  // Spain has another code than 1, so the country preferred for 1 is taken.
  expect(splitE164('+16135550123', 'ES')?.country).toBe('US');
});

it('tells whole international numbers and flags from other texts', () => {
  expect(['+34612345', '0034612345678', '+0612345678', '+346'].map(isE164)).toEqual([
    true,
    false,
    false,
    false,
  ]);
  expect([flagEmoji('ES'), flagEmoji('es')]).toEqual(['🇪🇸', '']);
});
