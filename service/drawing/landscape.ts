import { type Canvas, type Color, createCanvas, scatter } from './canvas';

const WIDTH = 960;
const HEIGHT = 640;

/** Drawn photos, by what they show. */
const LANDSCAPES = {
  beach(canvas: Canvas): void {
    canvas.sky([92, 168, 222], [222, 238, 244]);
    canvas.ellipse(735, 130, 46, 46, [255, 244, 200]);
    cloud(canvas, 220, 120, 1);
    cloud(canvas, 520, 190, 0.7);
    canvas.ground(() => 320, [38, 128, 172]);
    canvas.ground((x) => 390 + Math.sin(x / 60) * 3, [60, 158, 190]);
    canvas.ground((x) => 452 + Math.sin(x / 90) * 10, [226, 244, 244]);
    canvas.ground((x) => 462 + Math.sin(x / 90) * 10, [240, 214, 164]);
    canvas.ground((x) => 560 + Math.sin(x / 150 + 2) * 18, [230, 200, 146]);
    canvas.ellipse(250, 540, 92, 12, [196, 166, 118], 0.6);
    canvas.shape((x, y) => Math.max(Math.abs(x - 250) - 3, y - 540, 400 - y), [240, 240, 236]);
    canvas.shape((x, y) => Math.max(Math.hypot(x - 250, y - 448) - 92, y - 430), [214, 76, 66]);
  },

  mountains(canvas: Canvas): void {
    canvas.sky([122, 152, 204], [248, 216, 190]);
    canvas.ellipse(300, 210, 40, 40, [255, 236, 190]);
    canvas.ground((x) => ridge(x, 250, 130, 0.4), [146, 152, 186]);
    canvas.ground((x) => ridge(x, 330, 110, 2.1), [104, 118, 156]);
    canvas.ground((x) => ridge(x, 420, 80, 4.4), [66, 92, 110]);
    canvas.ground((x) => 520 + Math.sin(x / 130) * 26, [46, 82, 70]);
    for (let tree = 0; tree < 16; tree++) {
      const foot = tree * 64 + ((tree * 37) % 29);
      const top = 470 + ((tree * 53) % 47);
      canvas.shape(
        (x, y) => Math.max(Math.abs(x - foot) - (y - top) * 0.28, y - top - 96),
        [30, 62, 54],
      );
    }
  },

  city(canvas: Canvas): void {
    canvas.sky([34, 40, 78], [236, 132, 108]);
    canvas.ellipse(700, 150, 30, 30, [250, 240, 214]);
    for (const [row, color] of [
      [0, [78, 60, 96]],
      [1, [44, 38, 70]],
    ] as const) {
      canvas.ground((x) => {
        const house = Math.floor(x / (54 + row * 16));
        return 330 + row * 90 - ((house * 71 + row * 40) % 150);
      }, color);
    }
    canvas.shape(
      (x, y) => {
        const isLit = scatter(Math.floor(x / 14), Math.floor(y / 18)) < 0.3;
        const inPane = x % 14 > 5 && y % 18 > 8;
        return isLit && inPane && y > 440 ? -1 : 1;
      },
      [255, 214, 128],
    );
    canvas.ground(() => 590, [26, 24, 46]);
  },

  cake(canvas: Canvas): void {
    canvas.sky([250, 232, 214], [236, 204, 178]);
    canvas.ground(() => 470, [158, 106, 78]);
    canvas.ellipse(480, 500, 290, 44, [240, 240, 244]);
    canvas.ellipse(480, 480, 220, 46, [122, 70, 46]);
    canvas.shape((x, y) => Math.max(Math.abs(x - 480) - 220, 330 - y, y - 480), [138, 82, 54]);
    canvas.shape((x, y) => Math.max(Math.abs(x - 480) - 220, 396 - y, y - 412), [250, 236, 220]);
    canvas.ellipse(480, 330, 220, 46, [252, 242, 232]);
    for (let berry = 0; berry < 8; berry++) {
      const angle = (berry / 8) * 2 * Math.PI;
      canvas.ellipse(
        480 + Math.cos(angle) * 168,
        322 + Math.sin(angle) * 30,
        20,
        18,
        [200, 40, 58],
      );
    }
  },
} satisfies Record<string, (canvas: Canvas) => void>;

export type Landscape = keyof typeof LANDSCAPES;

export function drawLandscape(name: Landscape): Buffer {
  const canvas = createCanvas(WIDTH, HEIGHT);
  LANDSCAPES[name](canvas);
  return canvas.toPng();
}

function cloud(canvas: Canvas, x: number, y: number, size: number): void {
  const white: Color = [255, 255, 255];
  for (const [right, down, radius] of [
    [0, 0, 40],
    [46, -16, 48],
    [96, 2, 36],
  ] as const) {
    canvas.ellipse(
      x + right * size,
      y + down * size,
      radius * 1.3 * size,
      radius * 0.7 * size,
      white,
      0.8,
    );
  }
}

function ridge(x: number, height: number, swing: number, start: number): number {
  // Sharp where the sine changes its sign.
  const slope = Math.abs(Math.sin(x / 190 + start)) + Math.abs(Math.sin(x / 67 + start * 3)) * 0.3;
  return height + (slope - 0.6) * swing;
}
