/** The part of a WebM file that tells about the whole, and the field in it for the length. */
const ABOUT = [0x15, 0x49, 0xa9, 0x66];
const LENGTH = [0x44, 0x89, 0x88];
/** A size of one byte begins with this bit. */
const SHORT_SIZE = 0x80;
const LARGEST_SHORT_SIZE = 0x7e;

/**
 * The beginning of a recording, with its length in it. The engine records without knowing the end, and
 * its player then shows neither a length nor a place to jump to.
 */
export function withLength(
  start: Uint8Array<ArrayBuffer>,
  seconds: number,
): Uint8Array<ArrayBuffer> {
  const at = start.findIndex((_byte, index) =>
    ABOUT.every((byte, offset) => start[index + offset] === byte),
  );
  const sizeAt = at + ABOUT.length;
  const field = new Uint8Array([...LENGTH, ...new Uint8Array(8)]);
  new DataView(field.buffer).setFloat64(LENGTH.length, seconds * 1000);
  const size = (start[sizeAt] ?? 0) - SHORT_SIZE + field.length;
  if (at < 0 || size < field.length || size > LARGEST_SHORT_SIZE) return start;

  const result = new Uint8Array(start.length + field.length);
  result.set(start.subarray(0, sizeAt));
  result[sizeAt] = SHORT_SIZE + size;
  result.set(field, sizeAt + 1);
  result.set(start.subarray(sizeAt + 1), sizeAt + 1 + field.length);
  return result;
}
