/** `WM_NORMAL_HINTS` is 18 numbers: flags first, then one or two for each thing that a flag names. */
const HINTS_LENGTH = 18 * 4;
const HAS_MIN_SIZE = 16;
const MIN_WIDTH_OFFSET = 20;
const MIN_HEIGHT_OFFSET = 24;

/** The same hints with another smallest size. */
export function withMinSize(hints: Buffer, width: number, height: number): Buffer {
  const changed = Buffer.alloc(HINTS_LENGTH);
  hints.copy(changed);
  changed.writeUInt32LE((changed.readUInt32LE(0) | HAS_MIN_SIZE) >>> 0, 0);
  changed.writeUInt32LE(width, MIN_WIDTH_OFFSET);
  changed.writeUInt32LE(height, MIN_HEIGHT_OFFSET);
  return changed;
}

/** `WM_HINTS` is nine numbers: again flags first, then whether the window takes the keyboard, then this. */
const WM_HINTS_LENGTH = 9;
const HAS_FIRST_STATE = 2;

/** The same hints for a window that is to appear in another state, such as minimised. */
export function withFirstState(hints: readonly number[], state: number): number[] {
  const [flags = 0, input = 0, _before, ...rest] = hints;
  const changed = [flags | HAS_FIRST_STATE, input, state, ...rest];
  return [...changed, ...Array(WM_HINTS_LENGTH).fill(0)].slice(0, WM_HINTS_LENGTH);
}
