/*
 * Checks how codes, invitation tokens and passcodes are read from links or typed text, and how
 * codes and links are written. The tables pair a raw text with the expected result, and the last
 * test sends a built link back through both parsers.
 */
import { expect, it } from 'vitest';
import { MEETINGS_WEB_BASE } from '../constants';
import {
  buildJoinUrl,
  formatMeetingCode,
  normalizePasscode,
  parseInviteToken,
  parseMeetingCode,
} from './meetingLinks';

// Outside a link exactly nine digits must remain: "17:00" adds four and makes thirteen, so nothing
// is found. A text with a scheme but no known path isn't searched for loose digits.
it.each([
  ['https://meet.example/j/439812007?t=abc', '439812007'],
  ['tavio://meet/439812007', '439812007'],
  ['tavio://settings', undefined],
  ['https://site.example/order/439812007', undefined],
  ['439 812 007', '439812007'],
  ['El código es 439-812-007', '439812007'],
  ['A las 17:00, 439 812 007', undefined],
  ['/j/43981200', undefined],
  ['４３９ ８１２ ００７', '439812007'],
  ['٤٣٩٨١٢٠٠٧', '439812007'],
])('finds in "%s" the code %s', (text, code) => {
  expect(parseMeetingCode(text)).toBe(code);
});

// The t must follow ? or &, so the end of "start=1" doesn't count.
it.each([
  ['tavio://meet/439812007?t=ab%20c', 'ab c'],
  ['https://meet.example/j/439812007?lang=es&t=a%2Bb&x=1', 'a+b'],
  ['https://meet.example/j/439812007?start=1', undefined],
  ['https://meet.example/j/439812007?t=50%', '50%'],
])('finds in "%s" the invitation %s', (text, token) => {
  expect(parseInviteToken(text)).toBe(token);
});

// A blank follows three digits only if another digit comes after them, so nine digits end without
// one.
it.each([
  ['439812007', '439 812 007'],
  ['4398', '439 8'],
  ['4398120071', '439 812 007 1'],
  ['código', ''],
])('shows %s as "%s"', (text, shown) => {
  expect(formatMeetingCode(text)).toBe(shown);
});

it.each([
  [' k7m2qf', 'K7M2QF'],
  ['Ｋ７ｍ２ＱＦ', 'K7M2QF'],
  ['K٧M۲QF', 'K7M2QF'],
])('reads %s as the passcode %s', (text, passcode) => {
  expect(normalizePasscode(text)).toBe(passcode);
});

// Unescaped, the & would end the token at "a b".
it('builds links that it can read again', () => {
  const link = buildJoinUrl('439812007', 'a b&c');
  expect(link).toBe(`${MEETINGS_WEB_BASE}/j/439812007?t=a%20b%26c`);
  expect([parseMeetingCode(link), parseInviteToken(link)]).toEqual(['439812007', 'a b&c']);
});
