import { expect, it } from 'vitest';
import { createStretches } from './stretches';

const rows = (from: number, to: number) =>
  Array.from({ length: to - from }, (_, at) => ({ key: `m${from + at}` }));

it('keeps every row in its stretch when others come before and after it', () => {
  const divide = createStretches();
  const places = (from: number, to: number) =>
    new Map(
      divide(rows(from, to)).flatMap((stretch) =>
        stretch.rows.map(({ key }) => [key, stretch.number] as const),
      ),
    );
  const first = places(100, 170);
  const later = places(20, 300);
  expect(later.size).toBe(280);
  expect([...first].filter(([key, number]) => later.get(key) !== number)).toEqual([]);

  const stretches = divide(rows(20, 300));
  expect(new Set(stretches.map(({ number }) => number)).size).toBe(stretches.length);
  expect(Math.max(...stretches.map((stretch) => stretch.rows.length))).toBe(10);
});
