const MAX_KEYS = 12;
const MAX_ERROR_LENGTH = 120;

/** One line that shows the shape of a value and none of its texts. */
export function summariseForLog(value: unknown, depth: number): string {
  switch (typeof value) {
    case 'string':
      return `<texto ${value.length}>`;
    case 'bigint':
      return `${value}n`;
    case 'function':
      return '<función>';
    case 'symbol':
      return '<símbolo>';
    case 'object':
      return value === null ? 'null' : summariseObject(value, depth);
    default:
      return String(value);
  }
}

function summariseObject(value: object, depth: number): string {
  if (value instanceof Error) return `${value.name}: ${value.message}`.slice(0, MAX_ERROR_LENGTH);
  if (Array.isArray(value)) return `[${value.length}]`;
  if (depth <= 0) return '{…}';
  try {
    const keys = Object.keys(value);
    const shown = keys
      .slice(0, MAX_KEYS)
      .map((key) => `${key}: ${summariseForLog(Reflect.get(value, key), depth - 1)}`);
    if (keys.length > MAX_KEYS) shown.push(`+${keys.length - MAX_KEYS}`);
    return `{${shown.join(', ')}}`;
  } catch {
    // A foreign object may refuse to be read.
    return '{?}';
  }
}
