import { inflateSync } from 'node:zlib';

export interface Picture {
  width: number;
  height: number;
  /** Red, green, blue and opacity of each pixel, row by row from the top. */
  pixels: Uint8Array;
}

/** Reads PNG files with 8 bits for each channel; the rare others, interlaced ones too, are refused. */
export function readPng(file: Buffer): Picture {
  const { header, data, palette, opacities } = readChunks(file);
  const width = header.readUInt32BE(0);
  const height = header.readUInt32BE(4);
  const [bitDepth, colourKind = -1, , , interlacing] = header.subarray(8);
  const channels = CHANNELS[colourKind];
  if (!channels || bitDepth !== 8 || interlacing !== 0) {
    throw new Error('This kind of PNG picture is not supported');
  }

  const bytes = undoFilters(inflateSync(data), { rowBytes: width * channels, height, channels });
  const pixels = new Uint8Array(width * height * 4);
  const isGrey = channels <= 2;
  for (let from = 0, to = 0; from < bytes.length; from += channels, to += 4) {
    const first = bytes[from] ?? 0;
    if (colourKind === PALETTE) {
      pixels[to] = palette[first * 3] ?? 0;
      pixels[to + 1] = palette[first * 3 + 1] ?? 0;
      pixels[to + 2] = palette[first * 3 + 2] ?? 0;
      pixels[to + 3] = opacities[first] ?? 255;
    } else {
      pixels[to] = first;
      pixels[to + 1] = isGrey ? first : (bytes[from + 1] ?? 0);
      pixels[to + 2] = isGrey ? first : (bytes[from + 2] ?? 0);
      pixels[to + 3] = channels % 2 === 0 ? (bytes[from + channels - 1] ?? 0) : 255;
    }
  }
  return { width, height, pixels };
}

/** Each new pixel is the average of those it covers; transparent ones lend it no colour. */
export function scalePicture(picture: Picture, width: number, height: number): Picture {
  const old = picture.pixels;
  const pixels = new Uint8Array(width * height * 4);
  for (let y = 0; y < height; y++) {
    const [top, bottom] = covered(y, height, picture.height);
    for (let x = 0; x < width; x++) {
      const [left, right] = covered(x, width, picture.width);
      let red = 0;
      let green = 0;
      let blue = 0;
      let opacity = 0;
      for (let row = top; row < bottom; row++) {
        for (let column = left; column < right; column++) {
          const at = (row * picture.width + column) * 4;
          const weight = old[at + 3] ?? 0;
          red += (old[at] ?? 0) * weight;
          green += (old[at + 1] ?? 0) * weight;
          blue += (old[at + 2] ?? 0) * weight;
          opacity += weight;
        }
      }
      const average = opacity / ((bottom - top) * (right - left));
      const colour = opacity === 0 ? [0, 0, 0] : [red, green, blue].map((sum) => sum / opacity);
      pixels.set([...colour, average].map(Math.round), (y * width + x) * 4);
    }
  }
  return { width, height, pixels };
}

/** The pixels of the old row or column that lie under pixel `index` of the new one. */
function covered(index: number, newSize: number, oldSize: number): [from: number, to: number] {
  const from = Math.floor((index * oldSize) / newSize);
  return [from, Math.max(from + 1, Math.ceil(((index + 1) * oldSize) / newSize))];
}

const PALETTE = 3;
/** Bytes of one pixel for each kind of colour: grey, RGB, palette, grey and RGB with opacity. */
const CHANNELS: Readonly<Record<number, number>> = { 0: 1, 2: 3, [PALETTE]: 1, 4: 2, 6: 4 };

const SIGNATURE = Buffer.from('\x89PNG\r\n\x1a\n', 'latin1');

function readChunks(file: Buffer) {
  if (!file.subarray(0, 8).equals(SIGNATURE)) throw new Error('Not a PNG picture');
  const found: Record<string, Buffer[]> = {};
  for (let at = 8; at + 8 <= file.length; ) {
    const length = file.readUInt32BE(at);
    const name = file.toString('latin1', at + 4, at + 8);
    found[name] = [...(found[name] ?? []), file.subarray(at + 8, at + 8 + length)];
    at += length + 12; // the length, the name and the check sum take four bytes each
  }
  const all = (name: string) => Buffer.concat(found[name] ?? []);
  return { header: all('IHDR'), data: all('IDAT'), palette: all('PLTE'), opacities: all('tRNS') };
}

/** Each row tells in its first byte how its bytes were predicted from their neighbours. */
function undoFilters(
  rows: Buffer,
  { rowBytes, height, channels }: { rowBytes: number; height: number; channels: number },
): Uint8Array {
  if (rows.length < (rowBytes + 1) * height) throw new Error('The PNG picture is cut off');
  const bytes = new Uint8Array(rowBytes * height);
  for (let y = 0; y < height; y++) {
    const filter = rows[y * (rowBytes + 1)];
    for (let x = 0; x < rowBytes; x++) {
      const at = y * rowBytes + x;
      const left = x >= channels ? (bytes[at - channels] ?? 0) : 0;
      const above = y > 0 ? (bytes[at - rowBytes] ?? 0) : 0;
      const corner = x >= channels && y > 0 ? (bytes[at - rowBytes - channels] ?? 0) : 0;
      bytes[at] = (rows[at + y + 1] ?? 0) + predict(filter, left, above, corner);
    }
  }
  return bytes;
}

function predict(filter: number | undefined, left: number, above: number, corner: number): number {
  switch (filter) {
    case 1:
      return left;
    case 2:
      return above;
    case 3:
      return (left + above) >> 1;
    case 4: {
      const estimate = left + above - corner;
      const toLeft = Math.abs(estimate - left);
      const toAbove = Math.abs(estimate - above);
      const toCorner = Math.abs(estimate - corner);
      if (toLeft <= toAbove && toLeft <= toCorner) return left;
      return toAbove <= toCorner ? above : corner;
    }
    default:
      return 0;
  }
}
