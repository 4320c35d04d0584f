import { expect, it } from 'vitest';
import { chatScrollDecision } from '.';

it.each([
  ['an empty list', [], 'a', ['a'], 'quieto'],
  ['the first messages', ['a', 'b'], null, [], 'al-fondo'],
  ['an older page', ['x', 'y', 'a', 'b'], 'a', ['a', 'b'], 'prepend'],
  ['a new message', ['a', 'b', 'c'], 'a', ['a', 'b'], 'al-fondo'],
  ['a changed message', ['a', 'b'], 'a', ['a', 'b'], 'quieto'],
  ['a deleted first message', ['b'], 'a', ['a', 'b'], 'quieto'],
  ['another conversation', ['m', 'n'], 'a', ['a', 'b'], 'al-fondo'],
])('answers to %s', (_what, ids, firstBefore, before, decision) => {
  expect(chatScrollDecision(ids, firstBefore, new Set(before))).toBe(decision);
});
