import { planRefinement } from './refinement';
import { createPainter, type DrawingCanvas, type Picture, type PixelPicture } from './webgl';

/** Red is 0 where the person is, and full behind. */
export type Mask = PixelPicture | { width: number; height: number; texture: WebGLTexture };

export interface CameraPicture {
  width: number;
  height: number;
  picture: Picture;
}

export interface Refiner {
  /** The mask's texture, good until the next call. */
  refine(mask: Mask, camera: CameraPicture): WebGLTexture;
  /** The next mask has nothing to do with those before it. */
  startAfresh(): void;
  dispose(): void;
}

/** Steadies the mask over time, so that the edge does not flicker. */
const AVERAGE = `
uniform sampler2D mask, previous;
uniform float share;
void main() {
  result = vec4(mix(texture(previous, at).r, texture(mask, at).r, share));
}`;

const NEW_SHARE = 0.35;

/** Lets the mask follow the edges of the picture: what has another colour counts less. */
const BILATERAL = `
uniform sampler2D mask, guide;
uniform vec2 stride;
uniform float taps, spread, colorSpread;

// How far apart two points are, in spreads: small numbers keep their weight.
float distant(float squared, float sigma) {
  return 0.5 * squared / (4.0 * sigma * sigma + 0.000001);
}

void main() {
  vec3 center = texture(guide, at).rgb;
  float sum = 0.0;
  float total = 0.0;
  for (float row = -taps; row <= taps; row += 1.0) {
    for (float column = -taps; column <= taps; column += 1.0) {
      vec2 away = vec2(column, row) * stride;
      vec2 near = at + away;
      vec3 other = texture(guide, near).rgb - center;
      float weight = exp(
        -distant(dot(away, away), spread) - distant(dot(other, other), colorSpread)
      );
      sum += weight * texture(mask, near).r;
      total += weight;
    }
  }
  result = vec4(total > 0.0 ? sum / total : texture(mask, at).r);
}`;

const COLOR_SPREAD = 0.1;

/** Shares the canvas's context with the compositor. Throws where nothing can be drawn. */
export function aRefiner(canvas: DrawingCanvas, guideWidth?: number): Refiner {
  const painter = createPainter(canvas);
  const average = painter.program(AVERAGE);
  const filter = painter.program(BILATERAL);
  const rough = painter.pictureTexture();
  const guide = painter.pictureTexture();
  const refined = painter.target();
  let [current, previous] = [painter.target(), painter.target()];
  let isFirst = true;

  return {
    refine(mask, camera) {
      const { width, height } = mask;
      const before = previous(width, height);
      const steady = current(width, height);
      if ('pixels' in mask) rough.upload(mask);
      average(steady, {
        mask: 'pixels' in mask ? rough.texture : mask.texture,
        previous: before.texture,
        share: isFirst || before.isNew ? 1 : NEW_SHARE,
      });
      isFirst = false;
      [current, previous] = [previous, current];
      if (camera.width === 0 || camera.height === 0) return steady.texture;

      const plan = planRefinement(mask, camera, guideWidth);
      const output = refined(plan.width, plan.height);
      guide.upload(camera.picture);
      filter(output, {
        mask: steady.texture,
        guide: guide.texture,
        stride: [plan.step / plan.width, plan.step / plan.height],
        taps: plan.taps,
        spread: plan.spread,
        colorSpread: COLOR_SPREAD,
      });
      return output.texture;
    },
    startAfresh() {
      isFirst = true;
    },
    dispose: painter.dispose,
  };
}
