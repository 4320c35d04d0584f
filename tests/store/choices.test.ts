// @vitest-environment happy-dom
import { afterEach, expect, it } from 'vitest';
import { keepChoice, readChoice } from '../../renderer/store';
import { openStore } from './openStore';

const store = openStore();
afterEach(() => store.close());

it('keeps what somebody chose for them alone, until they take it back', async () => {
  await store.signIn('ana');
  for (const value of ['one', 'two']) await keepChoice('number', value);
  await store.signIn('ben');
  expect(await readChoice('number')).toBeUndefined();
  await store.signIn('ana');
  expect(await readChoice('number')).toBe('two');
  await keepChoice('number', null);
  expect(await readChoice('number')).toBeUndefined();
});
