/** A statement takes only so many values. */
const MOST_VALUES = 400;

export function inBatches<Item>(items: Item[], size = MOST_VALUES): Item[][] {
  const count = Math.ceil(items.length / size);
  return Array.from({ length: count }, (_empty, index) =>
    items.slice(index * size, (index + 1) * size),
  );
}

/** One question mark for each value. */
export function marksFor(values: unknown[]): string {
  return values.map(() => '?').join(', ');
}
