import { crc32, deflateSync } from 'node:zlib';

export type Color = readonly [red: number, green: number, blue: number];

export type Canvas = ReturnType<typeof createCanvas>;

/** Draws shapes with soft edges and writes them as PNG. */
export function createCanvas(width: number, height: number) {
  const pixels = new Uint8Array(width * height * 3);

  function blend(at: number, color: Color, opacity: number): void {
    for (let channel = 0; channel < 3; channel++) {
      const old = pixels[at + channel] ?? 0;
      pixels[at + channel] = old + ((color[channel] ?? 0) - old) * opacity;
    }
  }

  const canvas = {
    width,
    height,

    /**
     * `distance` tells how far outside of the shape a point lies; inside it is negative. The frame
     * spares asking where the shape can't be.
     */
    shape(
      distance: (x: number, y: number) => number,
      color: Color,
      opacity = 1,
      [left, top, right, bottom] = [0, 0, width, height],
    ): void {
      for (let y = Math.max(0, Math.floor(top)); y < Math.min(height, bottom); y++) {
        for (let x = Math.max(0, Math.floor(left)); x < Math.min(width, right); x++) {
          const cover = Math.min(1, Math.max(0, 0.5 - distance(x, y)));
          if (cover > 0) blend((y * width + x) * 3, color, cover * opacity);
        }
      }
    },

    sky(top: Color, bottom: Color): void {
      for (let y = 0; y < height; y++) {
        const share = y / height;
        const color = top.map((value, index) => value + ((bottom[index] ?? 0) - value) * share);
        for (let x = 0; x < width; x++) blend((y * width + x) * 3, color as unknown as Color, 1);
      }
    },

    ellipse(
      centerX: number,
      centerY: number,
      radiusX: number,
      radiusY: number,
      color: Color,
      opacity = 1,
    ): void {
      const scale = Math.min(radiusX, radiusY);
      canvas.shape(
        (x, y) => (Math.hypot((x - centerX) / radiusX, (y - centerY) / radiusY) - 1) * scale,
        color,
        opacity,
        [
          centerX - radiusX - 1,
          centerY - radiusY - 1,
          centerX + radiusX + 2,
          centerY + radiusY + 2,
        ],
      );
    },

    /** Everything below a line of the landscape. */
    ground(line: (x: number) => number, color: Color): void {
      const heights = Array.from({ length: width }, (_, x) => line(x));
      canvas.shape((x, y) => (heights[x] ?? 0) - y, color);
    },

    toPng(): Buffer {
      const rows = Buffer.alloc(height * (1 + width * 3));
      for (let y = 0; y < height; y++) {
        const start = y * (1 + width * 3);
        rows[start] = y === 0 ? 0 : UP_FILTER;
        for (let at = 0; at < width * 3; at++) {
          const here = y * width * 3 + at;
          const above = y === 0 ? 0 : (pixels[here - width * 3] ?? 0);
          rows[start + 1 + at] = (pixels[here] ?? 0) - above;
        }
      }
      const header = Buffer.alloc(13);
      header.writeUInt32BE(width, 0);
      header.writeUInt32BE(height, 4);
      header.set([8, 2, 0, 0, 0], 8); // 8 bits for each of red, green and blue
      return Buffer.concat([
        Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'),
        pngChunk('IHDR', header),
        pngChunk('IDAT', deflateSync(rows)),
        pngChunk('IEND', Buffer.alloc(0)),
      ]);
    },
  };
  return canvas;
}

/** Looks random, but is always the same for the same place: from 0 to 1. */
export function scatter(column: number, row: number): number {
  const value = Math.sin(column * 12.9898 + row * 78.233) * 43758.5453;
  return value - Math.floor(value);
}

/** Each row is stored as its difference from the one above, which packs much better. */
const UP_FILTER = 2;

function pngChunk(type: string, content: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(type, 'latin1'), content]);
  const length = Buffer.alloc(4);
  length.writeUInt32BE(content.length);
  const checksum = Buffer.alloc(4);
  checksum.writeUInt32BE(crc32(body));
  return Buffer.concat([length, body, checksum]);
}
