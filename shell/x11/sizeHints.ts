import type { XConnection } from './connection';

/** `WM_NORMAL_HINTS` is 18 numbers: flags first, then one or two for each thing that a flag names. */
const HINTS_LENGTH = 18 * 4;
const MIN_SIZE = { flag: 16, offset: 20 };
const GRAVITY = { flag: 512, offset: 68 };
const STATIC = 10;

/** The same hints with another smallest size. */
export function withMinSize(hints: Buffer, width: number, height: number): Buffer {
  return withHint(hints, MIN_SIZE, [width, height]);
}

/** The same hints for a window whose place is that of its content, and not that of its frame. */
export function withPlaceOfContent(hints: Buffer): Buffer {
  return withHint(hints, GRAVITY, [STATIC]);
}

export function writeSizeHints(x: XConnection, window: number, hints: Buffer): void {
  const { WM_NORMAL_HINTS, WM_SIZE_HINTS } = x.atoms;
  x.client.ChangeProperty(0, window, WM_NORMAL_HINTS, WM_SIZE_HINTS, 32, hints);
}

function withHint(hints: Buffer, hint: typeof MIN_SIZE, values: readonly number[]): Buffer {
  const changed = Buffer.alloc(HINTS_LENGTH);
  hints.copy(changed);
  changed.writeUInt32LE((changed.readUInt32LE(0) | hint.flag) >>> 0, 0);
  for (const [index, value] of values.entries()) {
    changed.writeUInt32LE(value, hint.offset + 4 * index);
  }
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
