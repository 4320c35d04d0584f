/** One measured figure, beside its baseline from the same run. */
export interface Figure {
  name: string;
  value: number;
  /** What the same thing costs without Tavio; absent where the limit stands for itself. */
  baseline?: number;
  unit: 'ms' | 'kB' | 'MB' | 'frames/s' | 'rows/s' | 'items';
  /** The promise, such as "at most 1.5 times". */
  limit: string;
  isKept: boolean;
}

export function median(values: number[]): number {
  const sorted = [...values].sort((a, b) => a - b);
  return sorted[Math.floor(sorted.length / 2)] ?? Number.NaN;
}

/** Without the few that the rest of the computer held up. */
export function slowestOf95(values: number[]): number {
  const sorted = values.toSorted((a, b) => a - b);
  return sorted[Math.ceil(values.length * 0.95) - 1] ?? Number.NaN;
}
