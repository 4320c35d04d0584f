const UNITS = ['B', 'KB', 'MB', 'GB'] as const;

interface SizeLook {
  decimals?: number;
  /** "1.0 MB", so that a number that changes all the time keeps its width. */
  keepsZeros?: boolean;
  /** Otherwise the largest in which it is at least 1. */
  unit?: (typeof UNITS)[number];
}

/** "1.5 MB"; each unit is 1024 of the one before. */
export function formatFileSize(bytes: number, look: SizeLook = {}): string {
  if (bytes <= 0) return '0 B';
  const { decimals = 2, keepsZeros = false, unit } = look;
  const largest = Math.min(Math.floor(Math.log2(Math.max(bytes, 1)) / 10), UNITS.length - 1);
  const power = unit ? UNITS.indexOf(unit) : largest;
  const size = (bytes / 1024 ** power).toFixed(power === 0 ? 0 : decimals);
  return `${keepsZeros ? size : Number(size)} ${UNITS[power]}`;
}
