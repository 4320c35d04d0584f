/*
 * Plays a service that loses orders or answers, and checks when `beginOnce` finds a thing and when
 * it makes another. `made` holds what has arrived, `set` changes the line for the presses after
 * it, and `press` brings both the order and the way to find it. Lost orders are remembered between
 * calls, so each test begins with a new session signal, which makes `beginOnce` forget them.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { renewSessionSignal } from '../session/sessionSignal';
import { beginOnce } from './beginOnce';

/** Takes orders of one thing, and loses answers. */
function faultyService() {
  const made: string[] = [];
  let line: 'good' | 'loses answers' | 'is cut' | 'refuses' = 'good';
  const press = () => {
    // Counted before the order goes out, so that `find` sees only what came after: with one thing
    // there already it looks at index 1.
    const before = made.length;
    return beginOnce<{ found: string }>(
      'a thing',
      async () => {
        if (line === 'good' || line === 'loses answers') made.push(`thing ${made.length + 1}`);
        const unanswered = line === 'loses answers' || line === 'is cut';
        return { found: made.at(-1) ?? '', success: line === 'good', unanswered };
      },
      async () => {
        if (line === 'is cut') throw new Error('no network');
        const found = made[before];
        return found === undefined ? undefined : { found };
      },
    );
  };
  return {
    made,
    press,
    set(next: typeof line) {
      line = next;
    },
  };
}

beforeEach(() => void renewSessionSignal());
afterEach(() => void vi.useRealTimers());

it('makes a second thing for who asks for it twice', async () => {
  const { press } = faultyService();
  expect([await press(), await press()]).toMatchObject([
    { found: 'thing 1' },
    { found: 'thing 2' },
  ]);
});

it('finds what was made without an answer', async () => {
  const { press, set, made } = faultyService();
  set('loses answers');
  // Without `success` in it, this is what `find` brought, not the answer of `begin`.
  expect(await press()).toEqual({ found: 'thing 1' });
  set('good');
  expect(await press()).toMatchObject({ found: 'thing 2' });
  expect(made).toHaveLength(2);
});

it('looks before the next press begins anew what nobody knows about', async () => {
  const { press, set, made } = faultyService();
  set('is cut');
  expect(await press()).toMatchObject({ unanswered: true });
  set('refuses');
  expect(await press()).toMatchObject({ success: false, unanswered: false });
  // The first order had arrived all the same.
  made.push('thing 1');
  set('good');
  // The look kept from the first press finds index 0, so nothing new is ordered.
  expect([await press(), made]).toEqual([{ found: 'thing 1' }, ['thing 1']]);
});

it.each([
  ['when the first never arrived', () => {}],
  ['a long time after it', () => vi.setSystemTime(Date.now() + 3_600_000)],
  ['for the next person', renewSessionSignal],
])('begins anew %s', async (why, pass) => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const { press, set, made } = faultyService();
  set('is cut');
  await press();
  // In the other two cases the lost order did arrive, and the new one becomes "thing 2". An hour
  // is beyond the ten minutes of `SAME_WISH_MS`.
  if (why !== 'when the first never arrived') made.push('thing 1');
  pass();
  set('good');
  expect(await press()).toMatchObject({ found: `thing ${made.length}`, unanswered: false });
});
