import { readFileSync } from 'node:fs';
import { type Picture, readPng, scalePicture } from './picture';

const SIZE = 16;

/** A picture as panels take it: width, height, and opacity, red, green and blue of each pixel. */
export type PanelPicture = [width: number, height: number, pixels: Buffer];

/** The file's picture in the size of a tray icon, or Tavio's own where that can't be read. */
export function trayPicture(path: string | undefined): PanelPicture {
  const { pixels } = scalePicture(readPicture(path) ?? drawLogo(), SIZE, SIZE);
  const turned = Buffer.alloc(pixels.length);
  for (let at = 0; at < pixels.length; at += 4) {
    turned.set([pixels[at + 3] ?? 0, ...pixels.subarray(at, at + 3)], at);
  }
  return [SIZE, SIZE, turned];
}

function readPicture(path: string | undefined): Picture | null {
  if (!path) return null;
  try {
    return readPng(readFileSync(path));
  } catch (error) {
    console.warn('The tray picture could not be read:', error);
    return null;
  }
}

const BLUE = [0x4d, 0xa2, 0xd6, 255];
const GREEN = [0x4d, 0xb8, 0xa2, 255];
const WHITE = [255, 255, 255, 255];

/** Two speech bubbles and, white, what they share. */
function drawLogo(): Picture {
  const size = 72;
  const pixels = new Uint8Array(size * size * 4);
  for (let y = 0; y < size; y++) {
    for (let x = 0; x < size; x++) {
      const isInFirst = isInBubble(x, y);
      const isInSecond = isInBubble(size - x, size - y);
      if (!isInFirst && !isInSecond) continue;
      pixels.set(isInFirst && isInSecond ? WHITE : isInFirst ? BLUE : GREEN, (y * size + x) * 4);
    }
  }
  return { width: size, height: size, pixels };
}

/** A circle whose upper left quarter is filled out to a corner. */
function isInBubble(x: number, y: number): boolean {
  const isInCorner = x >= 4 && x <= 25 && y >= 6 && y <= 27;
  return isInCorner || Math.hypot(x - 25, y - 27) <= 21;
}
