import { MOST_TAPS, makeGaussianTaps } from './gaussianTaps';
import type { CameraPicture } from './refiner';
import { createPainter, type DrawingCanvas } from './webgl';

/** What stands behind the person. */
export type Background = { kind: 'blur'; radius: number } | { kind: 'picture' };

export interface Compositor {
  /**
   * Without a mask everything counts as the person. While `isMaskNew` is false, the blur of an earlier
   * frame does. Answers false when nothing could be drawn.
   */
  draw(
    camera: CameraPicture,
    mask: WebGLTexture | undefined,
    what: Background,
    isMaskNew: boolean,
  ): boolean;
  setPicture(picture: ImageBitmap): void;
  dispose(): void;
}

/** The blur works on so many times smaller a picture. */
const SHRINK = 4;

/**
 * A quarter of the size, without the person, whose colours would otherwise shine through the blur around
 * them. What is left of each point stands in its alpha.
 */
const WITHOUT_PERSON = `
uniform sampler2D frame, mask;
uniform vec2 pixel;
void main() {
  vec3 color = vec3(0.0);
  float behind = 0.0;
  for (int corner = 0; corner < 4; corner++) {
    vec2 near = at + pixel * vec2(corner % 2 * 2 - 1, corner / 2 * 2 - 1);
    color += 0.25 * texture(frame, near).rgb;
    behind += 0.25 * texture(mask, near).r;
  }
  float weight = smoothstep(0.5, 1.0, behind);
  result = vec4(color * weight, weight);
}`;

const BLUR = `
uniform sampler2D source;
uniform vec2 direction;
uniform float offsets[${MOST_TAPS}], weights[${MOST_TAPS}], taps;
void main() {
  vec4 sum = weights[0] * texture(source, at);
  for (int tap = 1; tap < int(taps); tap++) {
    vec2 away = direction * offsets[tap];
    sum += weights[tap] * (texture(source, at + away) + texture(source, at - away));
  }
  result = sum;
}`;

/** A bright background throws some of its light on the person's rim, as it does in a room. */
const COMPOSITE = `
uniform sampler2D frame, mask, background;
uniform vec2 scale;
uniform float isWeighted;
const vec3 LUMA = vec3(0.2126, 0.7152, 0.0722);
void main() {
  // A canvas begins at its bottom, a picture at its top.
  vec2 place = vec2(at.x, 1.0 - at.y);
  vec3 person = texture(frame, place).rgb;
  vec4 behind = texture(background, (place - 0.5) * scale + 0.5);
  vec3 color = isWeighted > 0.5 ? behind.rgb / max(behind.a, 0.02) : behind.rgb;
  float distant = texture(mask, place).r;
  float depth = 1.0 - smoothstep(0.0, 0.35, distant);
  float rim = 4.0 * depth * (1.0 - depth);
  float brighter = max(dot(color, LUMA) - dot(person, LUMA), 0.0);
  vec3 lit = min(person + color * 0.35 * rim * brighter, 1.0);
  result = vec4(mix(lit, color, smoothstep(0.35, 0.85, distant)), 1.0);
}`;

/** Draws on the canvas. Throws where that can't be done. */
export function aCompositor(canvas: DrawingCanvas): Compositor {
  const painter = createPainter(canvas);
  const shrink = painter.program(WITHOUT_PERSON);
  const blur = painter.program(BLUR);
  const composite = painter.program(COMPOSITE);
  const frame = painter.pictureTexture();
  const picture = painter.pictureTexture();
  const nothing = painter.pictureTexture();
  nothing.upload({ width: 1, height: 1, pixels: new Uint8Array(4) });
  const [small, half] = [painter.target(), painter.target()];
  let pictureAspect = 0;
  let kernel = kernelFor(0);

  /** The camera's own background, blurred and weighted by how much of it is to be seen. */
  function drawBlur(
    { width, height }: CameraPicture,
    mask: WebGLTexture,
    radius: number,
    isMaskNew: boolean,
  ) {
    const smallWidth = Math.max(1, Math.floor(width / SHRINK));
    const smallHeight = Math.max(1, Math.floor(height / SHRINK));
    const blurred = small(smallWidth, smallHeight);
    if (!isMaskNew && !blurred.isNew && kernel.radius === radius) return blurred.texture;
    if (kernel.radius !== radius) kernel = kernelFor(radius);
    const between = half(smallWidth, smallHeight);
    shrink(blurred, { frame: frame.texture, mask, pixel: [1 / width, 1 / height] });
    const { radius: _, ...taps } = kernel;
    blur(between, { source: blurred.texture, direction: [1 / smallWidth, 0], ...taps });
    blur(blurred, { source: between.texture, direction: [0, 1 / smallHeight], ...taps });
    return blurred.texture;
  }

  return {
    draw(camera, mask = nothing.texture, what, isMaskNew) {
      const { width, height } = camera;
      if (width === 0 || height === 0 || painter.isLost()) return false;
      if (canvas.width !== width) canvas.width = width;
      if (canvas.height !== height) canvas.height = height;
      frame.upload(camera.picture);
      const isBlur = what.kind === 'blur';
      composite(null, {
        frame: frame.texture,
        mask,
        background: isBlur ? drawBlur(camera, mask, what.radius, isMaskNew) : picture.texture,
        scale: isBlur ? [1, 1] : coverScale(pictureAspect, width / height),
        isWeighted: isBlur ? 1 : 0,
      });
      return true;
    },

    setPicture(image) {
      pictureAspect = image.width / image.height;
      picture.upload(image);
    },

    dispose: painter.dispose,
  };
}

/** The part of a picture that fills the frame without being stretched, from its middle. */
export function coverScale(pictureAspect: number, frameAspect: number): [number, number] {
  if (!(pictureAspect > 0 && frameAspect > 0)) return [1, 1];
  return pictureAspect > frameAspect
    ? [frameAspect / pictureAspect, 1]
    : [1, pictureAspect / frameAspect];
}

/** In the form of the shader, for a blur of about so many pixels of the camera. */
function kernelFor(radius: number) {
  const { offsets, weights } = makeGaussianTaps(Math.max(0.1, radius) / SHRINK);
  const table = (values: number[]) =>
    Float32Array.from({ length: MOST_TAPS }, (_, at) => values[at] ?? 0);
  return { radius, offsets: table(offsets), weights: table(weights), taps: offsets.length };
}
