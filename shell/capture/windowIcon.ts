import { toPngAddress } from './png';

/** Large enough for a sharp picture in a list. */
const WANTED_SIZE = 32;

/**
 * The property `_NET_WM_ICON` holds one picture after the other: width, height, and a number with opacity,
 * red, green and blue for each pixel. Answers with the smallest that is large enough.
 */
export function readWindowIcon(property: Buffer): string | undefined {
  const icons: { width: number; height: number; at: number }[] = [];
  for (let at = 0; at + 8 <= property.length; ) {
    const width = property.readUInt32LE(at);
    const height = property.readUInt32LE(at + 4);
    const end = at + 8 + width * height * 4;
    if (width === 0 || height === 0 || end > property.length) break;
    icons.push({ width, height, at: at + 8 });
    at = end;
  }
  icons.sort((one, other) => one.width - other.width);
  const icon = icons.find(({ width }) => width >= WANTED_SIZE) ?? icons.at(-1);
  if (!icon) return undefined;

  const pixels = new Uint8Array(icon.width * icon.height * 4);
  for (let to = 0; to < pixels.length; to += 4) {
    const from = icon.at + to;
    pixels[to] = property.readUInt8(from + 2);
    pixels[to + 1] = property.readUInt8(from + 1);
    pixels[to + 2] = property.readUInt8(from);
    pixels[to + 3] = property.readUInt8(from + 3);
  }
  return toPngAddress(pixels, icon.width, icon.height);
}
