const BATCH_SIZE = 400;

/** A statement takes only so many values. */
export function inBatches<Item>(items: Item[]): Item[][] {
  const count = Math.ceil(items.length / BATCH_SIZE);
  return Array.from({ length: count }, (_empty, index) =>
    items.slice(index * BATCH_SIZE, (index + 1) * BATCH_SIZE),
  );
}

/** One question mark for each value. */
export function marksFor(values: unknown[]): string {
  return values.map(() => '?').join(', ');
}
