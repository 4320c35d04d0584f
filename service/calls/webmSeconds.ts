const SEGMENT = 0x18538067;
const CLUSTER = 0x1f43b675;
const CLUSTER_TIME = 0xe7;
const BLOCK = 0xa3;

/**
 * The length of a recording as browsers make it: they write no length into the file, so it is the
 * time of the last block. Files of another kind count as empty.
 */
export function webmSeconds(file: Buffer): number {
  let clusterMs = 0;
  let lastMs = 0;
  let at = 0;
  while (at < file.length) {
    const id = readNumber(file, at, true);
    const size = id && readNumber(file, id.end, false);
    if (!size) break;
    // What these two hold follows at once.
    if (id.value === SEGMENT || id.value === CLUSTER) {
      at = size.end;
      continue;
    }
    const end = size.end + size.value;
    if (end > file.length) break;
    if (id.value === CLUSTER_TIME && size.value > 0 && size.value <= 6) {
      clusterMs = file.readUIntBE(size.end, size.value);
    }
    // The number of the track comes first.
    if (id.value === BLOCK && size.value >= 3) lastMs = clusterMs + file.readInt16BE(size.end + 1);
    at = end;
  }
  return lastMs / 1000;
}

/** Numbers tell their own length by the zeros they begin with; ids keep the mark after them. */
function readNumber(file: Buffer, at: number, keepsMark: boolean) {
  const first = file[at] ?? 0;
  const length = Math.clz32(first) - 23;
  if (length > 8 || at + length > file.length) return null;
  let value = keepsMark ? first : first & (0xff >> length);
  for (const byte of file.subarray(at + 1, at + length)) value = value * 256 + byte;
  return { value, end: at + length };
}
