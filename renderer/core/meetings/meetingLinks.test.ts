import { expect, it } from 'vitest';
import { parseInviteToken, parseMeetingCode } from './meetingLinks';

it.each([
  ['https://meet.example/j/439812007?t=abc', '439812007'],
  ['tavio://meet/439812007', '439812007'],
  ['tavio://settings', undefined],
  ['https://site.example/order/439812007', undefined],
  ['439 812 007', '439812007'],
  ['El código es 439-812-007', '439812007'],
  ['A las 17:00, 439 812 007', undefined],
  ['/j/43981200', undefined],
])('finds in "%s" the code %s', (text, code) => {
  expect(parseMeetingCode(text)).toBe(code);
});

it.each([
  ['tavio://meet/439812007?t=ab%20c', 'ab c'],
  ['https://meet.example/j/439812007?lang=es&t=a%2Bb&x=1', 'a+b'],
  ['https://meet.example/j/439812007?start=1', undefined],
  ['https://meet.example/j/439812007?t=50%', '50%'],
])('finds in "%s" the invitation %s', (text, token) => {
  expect(parseInviteToken(text)).toBe(token);
});
