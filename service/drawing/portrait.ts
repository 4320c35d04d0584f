import { type Color, createCanvas } from './canvas';

export interface Face {
  background: readonly [Color, Color];
  skin: Color;
  hair: Color;
  clothes: Color;
  hairStyle: 'long' | 'short' | 'bun' | 'curly';
  beard?: boolean;
  glasses?: boolean;
}

interface Expression {
  /** How far the mouth is open, from 0 to 1. */
  mouth: number;
  isBlinking: boolean;
}

const SIZE = 320;
const SMILE: Expression = { mouth: 0, isBlinking: false };
const DARK: Color = [52, 40, 38];

/** A drawn head and shoulders. */
export function drawPortrait(face: Face, { mouth, isBlinking } = SMILE): Buffer {
  const canvas = createCanvas(SIZE, SIZE);
  const { skin, hair, clothes, hairStyle } = face;
  canvas.sky(...face.background);

  if (hairStyle === 'long') {
    canvas.ellipse(160, 150, 84, 92, hair);
    canvas.shape(box(160, 200, 82, 62, 30), hair);
  }
  if (hairStyle === 'bun') canvas.ellipse(160, 52, 32, 30, hair);
  if (hairStyle === 'curly') {
    for (let turn = 0; turn < 9; turn++) {
      const angle = Math.PI * (0.96 + turn * 0.135);
      canvas.ellipse(160 + Math.cos(angle) * 66, 138 + Math.sin(angle) * 68, 30, 30, hair);
    }
  }
  canvas.ellipse(160, 330, 118, 92, clothes);
  canvas.shape(box(160, 222, 24, 34, 14), shade(skin, 0.88));
  if (hairStyle !== 'curly') canvas.ellipse(160, 128, 71, 76, hair);
  canvas.ellipse(160, 150, 61, 71, skin);
  if (face.beard) {
    canvas.shape((x, y) => Math.max(ellipseAt(160, 158, 62, 66, x, y), 168 - y), hair);
    canvas.ellipse(160, 176, 26, 14, skin);
  }
  // The fringe falls over the forehead.
  const fringe = hairStyle === 'short' ? 96 : 104;
  canvas.shape((x, y) => Math.max(ellipseAt(160, 126, 69, 72, x, y), y - fringe - x * 0.06), hair);

  for (const side of [-1, 1]) {
    const eye = 160 + side * 25;
    canvas.ellipse(eye, 148, 6, isBlinking ? 1.4 : 7, DARK);
    if (!isBlinking) canvas.ellipse(eye + 2, 146, 2, 2, [255, 255, 255]);
    canvas.shape(box(eye, 131, 11, 2, 2), shade(hair, 0.8));
    if (!face.beard) canvas.ellipse(160 + side * 37, 172, 11, 7, [232, 120, 110], 0.25);
    if (face.glasses) {
      canvas.shape((x, y) => Math.abs(ellipseAt(eye, 148, 18, 17, x, y)) - 1.6, DARK);
    }
  }
  if (face.glasses) canvas.shape(box(160, 146, 7, 1.6, 1), DARK);
  canvas.ellipse(160, 166, 5, 4, shade(skin, 0.86));
  if (mouth > 0) canvas.ellipse(160, 186, 12, 3 + mouth * 8, [128, 38, 46]);
  else {
    canvas.shape(
      (x, y) => Math.max(Math.abs(Math.hypot(x - 160, y - 172) - 16) - 2, 180 - y),
      [176, 62, 66],
    );
  }
  return canvas.toPng();
}

function ellipseAt(
  centerX: number,
  centerY: number,
  radiusX: number,
  radiusY: number,
  x: number,
  y: number,
): number {
  const reach = Math.hypot((x - centerX) / radiusX, (y - centerY) / radiusY);
  return (reach - 1) * Math.min(radiusX, radiusY);
}

/** A box with round corners around its centre. */
function box(
  centerX: number,
  centerY: number,
  halfWidth: number,
  halfHeight: number,
  corner: number,
) {
  return (x: number, y: number) => {
    const beside = Math.abs(x - centerX) - halfWidth + corner;
    const beyond = Math.abs(y - centerY) - halfHeight + corner;
    const outside = Math.hypot(Math.max(beside, 0), Math.max(beyond, 0));
    return outside + Math.min(Math.max(beside, beyond), 0) - corner;
  };
}

function shade(color: Color, share: number): Color {
  return [color[0] * share, color[1] * share, color[2] * share];
}
