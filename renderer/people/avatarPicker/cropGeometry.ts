import type { Size } from '../toJpeg';

/** The side of the square through which the picture is seen. */
export const CROP_VIEWPORT_PX = 300;
/** How much closer than at the beginning one can get. */
const MAX_ZOOM = 4;

export interface Point {
  x: number;
  y: number;
}

/** How a picture lies behind the square. */
export interface Framing {
  /** Screen pixels for each pixel of the picture. */
  scale: number;
  /** Of the picture's centre from the square's, in screen pixels. */
  offset: Point;
}

/** The smallest scale at which the picture still covers the square. */
export function minScale({ width, height }: Size): number {
  if (!(width > 0 && height > 0)) return 1;
  return Math.max(CROP_VIEWPORT_PX / width, CROP_VIEWPORT_PX / height);
}

export function maxScale(picture: Size): number {
  return MAX_ZOOM * minScale(picture);
}

/** The nearest framing that shows no empty edge. */
export function clampFraming(picture: Size, { scale: wanted, offset }: Framing): Framing {
  const scale = clamp(wanted, minScale(picture), maxScale(picture));
  const room = (length: number) => Math.max(0, (length * scale - CROP_VIEWPORT_PX) / 2);
  const [roomX, roomY] = [room(picture.width), room(picture.height)];
  return {
    scale,
    offset: { x: clamp(offset.x, -roomX, roomX), y: clamp(offset.y, -roomY, roomY) },
  };
}

/** The part of the picture behind the square, in the picture's own pixels. */
export function framedSquare({ width, height }: Size, { scale, offset }: Framing) {
  const side = CROP_VIEWPORT_PX / scale;
  return {
    left: (width - side) / 2 - offset.x / scale,
    top: (height - side) / 2 - offset.y / scale,
    side,
  };
}

function clamp(value: number, min: number, max: number): number {
  return Math.min(max, Math.max(min, value));
}
