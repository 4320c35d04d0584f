/** What changes from one occurrence of the same failure to the next, and what stands in its place. */
const CHANGING_PARTS: [pattern: RegExp, replacement: string][] = [
  [/^\[\d{2}:\d{2}:\d{2}[.,]\d{1,6}\]\s*/, ''],
  [/\d{4}-\d{2}-\d{2}T\d{2}:\d{2}:\d{2}[\d.]*Z?/g, '<fecha>'],
  [/\b[0-9a-f]{8}-(?:[0-9a-f]{4}-){3}[0-9a-f]{12}\b/gi, '<id>'],
  [/\b\d{4,}\b/g, '<n>'],
  [/\b(?:TR|PA|RM|AP)_[A-Za-z0-9]{6,}\b/g, '<sid>'],
  // An underscore may stand before it, as in "guest_2622d2de4ac3".
  [/(?<![a-z0-9])[0-9a-f]{8,}(?![a-z0-9])/gi, '<id>'],
];

/** The same for every report of the same failure. */
export function claveDeAgrupacion(report: unknown): string {
  const { exception, message } = (report ?? {}) as {
    exception?: { values?: { type?: unknown; value?: unknown }[] };
    message?: unknown;
  };
  const first = exception?.values?.[0];
  if (first) return normalise(`${first.type}: ${first.value}`);
  return typeof message === 'string' ? normalise(message) : 'sin-clave';
}

function normalise(text: string): string {
  return CHANGING_PARTS.reduce(
    (shorter, [pattern, replacement]) => shorter.replace(pattern, replacement),
    text,
  ).trim();
}
