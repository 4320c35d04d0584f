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

const stay = rows(0, 40);
const photos = { key: 'group_m5' };
it.each<[string, ...(typeof stay)[]]>([
  [
    'many come into the middle of a full one',
    [...stay.slice(0, 5), ...rows(50, 75), ...stay.slice(5)],
  ],
  ['one moves to the end', [...stay.slice(0, 3), ...stay.slice(4), ...stay.slice(3, 4)]],
  ['one moves to the beginning', [...stay.slice(35, 36), ...stay.slice(0, 35), ...stay.slice(36)]],
  ['a run of photos is unfolded', [...stay.slice(0, 5), photos, ...stay.slice(20)], stay],
])('has each number and each row once when %s', (_what, ...lists) => {
  const divide = createStretches();
  for (const list of [stay, ...lists]) {
    const stretches = divide(list);
    expect(new Set(stretches.map(({ number }) => number)).size).toBe(stretches.length);
    expect(stretches.flatMap((stretch) => stretch.rows)).toEqual(list);
  }
});
