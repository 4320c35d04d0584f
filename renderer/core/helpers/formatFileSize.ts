const UNITS = ['B', 'KB', 'MB', 'GB'];

/** "1.5 MB"; each unit is 1024 of the one before. */
export function formatFileSize(bytes: number): string {
  if (bytes <= 0) return '0 B';
  const power = Math.min(Math.floor(Math.log2(bytes) / 10), UNITS.length - 1);
  return `${Math.round((bytes / 1024 ** power) * 100) / 100} ${UNITS[power]}`;
}
