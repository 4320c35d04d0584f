import { describe, expect, it } from 'vitest';
import { readWindowIcon } from './windowIcon';

describe('a window icon', () => {
  it('is the smallest that is large enough, or the largest', () => {
    expect(sizeOf(readWindowIcon(icons(16, 128, 48)))).toBe(48);
    expect(sizeOf(readWindowIcon(icons(16, 24)))).toBe(24);
  });

  it('is left out when the window has none or a broken one', () => {
    expect(readWindowIcon(Buffer.alloc(0))).toBeUndefined();
    expect(readWindowIcon(icons(48).subarray(0, 1000))).toBeUndefined();
    expect(readWindowIcon(Buffer.alloc(12, 0xff))).toBeUndefined();
  });
});

function icons(...sizes: number[]): Buffer {
  return Buffer.concat(
    sizes.map((size) => {
      const icon = Buffer.alloc(8 + size * size * 4);
      icon.writeUInt32LE(size, 0);
      icon.writeUInt32LE(size, 4);
      return icon;
    }),
  );
}

function sizeOf(pngAddress: string | undefined): number | undefined {
  const file = Buffer.from(pngAddress?.split(',')[1] ?? '', 'base64');
  return file.readUInt32BE(16);
}
