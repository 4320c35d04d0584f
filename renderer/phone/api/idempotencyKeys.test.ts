import { expect, it, vi } from 'vitest';
import { IdempotencyKeyHolder } from '.';

it('keeps the key of an order until what is ordered changes', () => {
  const holder = new IdempotencyKeyHolder();
  const changed = vi.fn();
  const stop = holder.subscribe(changed);
  const { key } = holder.keyFor({ country: 'ES' });
  holder.markSent();
  expect(holder.keyFor({ country: 'ES' }).key).toBe(key);
  holder.markAnswered('another');
  holder.forget('another');
  expect([holder.isPending(), holder.keyFor({ country: 'ES' }).key]).toEqual([true, key]);
  holder.markAnswered(key);
  expect([holder.isPending(), changed.mock.calls.length]).toEqual([false, 2]);
  stop();
  holder.forget(key);
  expect(holder.keyFor({ country: 'ES' }).key).not.toBe(key);
  expect(changed).toHaveBeenCalledTimes(2);
});

it('keeps the key of an order while something else is ordered', () => {
  const holder = new IdempotencyKeyHolder();
  const { key } = holder.keyFor({ country: 'ES' });
  const other = holder.keyFor({ country: 'FR' });
  expect(holder.otherThan(other.key)).toEqual([{ of: '{"country":"ES"}', key }]);
  holder.forget(other.key);
  expect([holder.holds({ country: 'FR' }), holder.keyFor({ country: 'ES' }).key]).toEqual([
    false,
    key,
  ]);
});
