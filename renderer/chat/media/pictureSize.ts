import { asRecord, finiteNumber } from '../../core/net';

/** In pixels. A picture that is all line could not be pressed. */
const LEAST_SIDE = 24;
const HEIGHT_WHEN_UNKNOWN = 160;

interface Room {
  maxWidth: number;
  maxHeight: number;
  square: boolean;
}

/** The place of a picture, in pixels, before it is there: what is being read must not move. */
export function pictureSize(dimensions: unknown, { maxWidth, maxHeight, square }: Room) {
  if (square) return { width: maxWidth, height: maxWidth };
  const ratio = ratioOf(dimensions);
  if (!ratio) return { width: maxWidth, height: Math.min(HEIGHT_WHEN_UNKNOWN, maxHeight) };
  const height = maxWidth / ratio;
  return height > maxHeight
    ? { width: Math.max(LEAST_SIDE, maxHeight * ratio), height: maxHeight }
    : { width: maxWidth, height: Math.max(LEAST_SIDE, height) };
}

/** Undefined where the sender told none, or an impossible one. */
function ratioOf(dimensions: unknown): number | undefined {
  const { width, height } = asRecord(dimensions);
  const ratio = finiteNumber((width as number) / (height as number));
  return ratio && ratio > 0 ? ratio : undefined;
}
