/** Longer ones take too long to draw when they come into sight; of shorter ones there are too many. */
const LENGTH = 10;

export interface Stretch<Row> {
  number: number;
  rows: Row[];
}

/**
 * Divides a long list into stretches, which the engine passes over as a whole while they are out of
 * sight. A row stays in its stretch, whatever comes before and after it: in another one it would be drawn
 * from nothing. Only where others divide a full stretch, or a row has moved, it goes to the one before it:
 * of two stretches with one number, the page would keep what is no longer in the list.
 */
export function createStretches<Row extends { key: string }>() {
  let known = new Map<string, number>();
  let next = 0;

  return (rows: readonly Row[]): Stretch<Row>[] => {
    const stretches: Stretch<Row>[] = [];
    const numbers = new Map<string, number>();
    const begun = new Set<number>();
    for (const row of rows) {
      const last = stretches.at(-1);
      const isJoining = last !== undefined && last.rows.length < LENGTH;
      const kept = known.get(row.key);
      const isOpen = kept !== undefined && (kept === last?.number || !begun.has(kept));
      const number = isOpen ? kept : isJoining ? last.number : next++;
      if (last?.number === number) last.rows.push(row);
      else stretches.push({ number, rows: [row] });
      begun.add(number);
      numbers.set(row.key, number);
    }
    known = numbers;
    return stretches;
  };
}
