import { afterEach, expect, it } from 'vitest';
import { sweepExpiredEntries } from './sweepExpiredEntries';

const DAY_MS = 24 * 60 * 60_000;

afterEach(() => localStorage.clear());

it('takes away what a page kept of a meeting a month after it was first seen, and nothing else', () => {
  localStorage.setItem('tavio.reunion.m1', 'x');
  localStorage.setItem('tavio.theme', 'dark');
  expect(sweepExpiredEntries(0)).toBe(0);
  expect(sweepExpiredEntries(29 * DAY_MS)).toBe(0);
  expect(localStorage.getItem('tavio.reunion.m1')).toBe('x');
  expect(sweepExpiredEntries(31 * DAY_MS)).toBe(1);
  expect(Object.keys(localStorage)).toEqual(['tavio.theme']);
});
