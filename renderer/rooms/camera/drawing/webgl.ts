/** A picture for the graphics card, or one whose pixels were already read. */
export type Picture = TexImageSource | PixelPicture;

export interface PixelPicture {
  width: number;
  height: number;
  /** Four bytes each, or one where there is only red. */
  pixels: Uint8Array;
}

/** A texture that can be drawn into. */
export interface Target {
  width: number;
  height: number;
  texture: WebGLTexture;
  framebuffer: WebGLFramebuffer;
}

export type DrawingCanvas = HTMLCanvasElement | OffscreenCanvas;

/**
 * The kind of value picks the setter. A number goes in as a float, so shaders declare even counts
 * and switches as `float`.
 */
type Uniform = number | readonly [number, number] | Float32Array | WebGLTexture;

/**
 * In the order of a triangle strip: two triangles that share the middle two corners cover all of
 * clip space.
 */
const CORNERS = new Float32Array([-1, -1, 1, -1, -1, 1, 1, 1]);

/**
 * Turns -1..1 into 0..1, so `at` is (0, 0) at the bottom left of what is filled.
 */
const VERTEX_SHADER = `#version 300 es
in vec2 position;
out vec2 at;
void main() {
  at = position * 0.5 + 0.5;
  gl_Position = vec4(position, 0.0, 1.0);
}`;

/**
 * GLSL wants the version before all else, so a source handed to `program` brings neither its own
 * version nor `at` and `result`.
 */
const FRAGMENT_HEADER = `#version 300 es
precision highp float;
in vec2 at;
out vec4 result;
`;

/**
 * Fills rectangles by fragment shaders. Others may draw on the same context between two passes: each
 * sets all that it relies on. Throws where the context or a shader can't be had.
 */
export function createPainter(canvas: DrawingCanvas) {
  // A canvas gives the same context each time it is asked, so several painters on one canvas can
  // read each other's textures.
  const gl = contextOf(canvas);
  const undo: (() => void)[] = [];

  const rectangle = gl.createVertexArray();
  const corners = gl.createBuffer();
  gl.bindVertexArray(rectangle);
  gl.bindBuffer(gl.ARRAY_BUFFER, corners);
  gl.bufferData(gl.ARRAY_BUFFER, CORNERS, gl.STATIC_DRAW);
  // Place 0 is the one to which `program` ties `position`. The vertex array remembers this setup,
  // and unbinding it below keeps later changes by others out of it.
  gl.enableVertexAttribArray(0);
  gl.vertexAttribPointer(0, 2, gl.FLOAT, false, 0, 0);
  gl.bindVertexArray(null);
  undo.push(
    () => gl.deleteVertexArray(rectangle),
    () => gl.deleteBuffer(corners),
  );

  function compile(type: number, source: string): WebGLShader {
    const shader = gl.createShader(type);
    if (!shader) throw new Error('The WebGL context is lost');
    gl.shaderSource(shader, source);
    gl.compileShader(shader);
    if (!gl.getShaderParameter(shader, gl.COMPILE_STATUS)) {
      throw new Error(`A shader does not compile: ${gl.getShaderInfoLog(shader)}`);
    }
    return shader;
  }

  // Linear filtering lets one sample between two texels read both, as the blur's offsets need, and
  // it works without mipmaps. Clamping makes samples beyond the border repeat the edge instead of
  // the opposite side.
  function createTexture(): WebGLTexture {
    const texture = gl.createTexture();
    gl.bindTexture(gl.TEXTURE_2D, texture);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, gl.LINEAR);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MAG_FILTER, gl.LINEAR);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_S, gl.CLAMP_TO_EDGE);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_T, gl.CLAMP_TO_EDGE);
    undo.push(() => gl.deleteTexture(texture));
    return texture;
  }

  return {
    /** A way to fill a target, or the canvas, by the shader's `main`, which sets `result` for `at`. */
    program(source: string) {
      const program = gl.createProgram();
      const shaders = [
        compile(gl.VERTEX_SHADER, VERTEX_SHADER),
        compile(gl.FRAGMENT_SHADER, FRAGMENT_HEADER + source),
      ];
      for (const shader of shaders) gl.attachShader(program, shader);
      // Takes effect only at the next link, so it has to come before it.
      gl.bindAttribLocation(program, 0, 'position');
      gl.linkProgram(program);
      // Only marks them: a shader lives on until the program it is attached to is gone.
      for (const shader of shaders) gl.deleteShader(shader);
      undo.push(() => gl.deleteProgram(program));
      if (!gl.getProgramParameter(program, gl.LINK_STATUS)) {
        throw new Error(`A program does not link: ${gl.getProgramInfoLog(program)}`);
      }
      // Holds null, too, for a name the shader does not use. Such a name is looked up once, and
      // WebGL ignores what is set there.
      const places = new Map<string, WebGLUniformLocation | null>();

      // The target's own texture must not be among the uniforms, since WebGL refuses to read what
      // it is drawing into. A uniform left out keeps its value from the pass before.
      return (target: Target | null, uniforms: Record<string, Uniform>): void => {
        gl.bindFramebuffer(gl.FRAMEBUFFER, target?.framebuffer ?? null);
        gl.viewport(0, 0, target?.width ?? canvas.width, target?.height ?? canvas.height);
        // Left on by someone else on this context, any of these could cut away part of the
        // rectangle or mix it with what was there.
        for (const test of [
          gl.BLEND,
          gl.SCISSOR_TEST,
          gl.DEPTH_TEST,
          gl.CULL_FACE,
          gl.STENCIL_TEST,
        ]) {
          gl.disable(test);
        }
        gl.colorMask(true, true, true, true);
        gl.useProgram(program);
        // Textures take units in the order of their entries: with `mask` and `previous`, 0 and 1.
        // Other values take none.
        let unit = 0;
        for (const [name, value] of Object.entries(uniforms)) {
          if (!places.has(name)) places.set(name, gl.getUniformLocation(program, name));
          const place = places.get(name) ?? null;
          if (typeof value === 'number') gl.uniform1f(place, value);
          else if (value instanceof Float32Array) gl.uniform1fv(place, value);
          else if (Array.isArray(value)) gl.uniform2fv(place, value);
          else {
            gl.activeTexture(gl.TEXTURE0 + unit);
            gl.bindTexture(gl.TEXTURE_2D, value as WebGLTexture);
            // A sampler object left on the unit would override the texture's own filter and
            // wrapping.
            gl.bindSampler(unit, null);
            gl.uniform1i(place, unit);
            unit += 1;
          }
        }
        gl.bindVertexArray(rectangle);
        gl.drawArrays(gl.TRIANGLE_STRIP, 0, 4);
        gl.bindVertexArray(null);
        gl.bindFramebuffer(gl.FRAMEBUFFER, null);
      };
    },

    /** A texture that takes one picture after the other. */
    pictureTexture() {
      const texture = createTexture();
      let size = '';
      return {
        texture,
        upload(picture: Picture): void {
          gl.activeTexture(gl.TEXTURE0);
          gl.bindTexture(gl.TEXTURE_2D, texture);
          // With a buffer bound here, WebGL would refuse to take pixels from an array or a
          // picture.
          gl.bindBuffer(gl.PIXEL_UNPACK_BUFFER, null);
          gl.pixelStorei(gl.UNPACK_FLIP_Y_WEBGL, false);
          gl.pixelStorei(gl.UNPACK_PREMULTIPLY_ALPHA_WEBGL, false);
          // Rows follow each other without padding. At the default of 4, a row of 5 red bytes
          // would be read as if it took 8.
          gl.pixelStorei(gl.UNPACK_ALIGNMENT, 1);
          if (!('pixels' in picture)) {
            gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, gl.RGBA, gl.UNSIGNED_BYTE, picture);
            // The texture now has the picture's size, so the next raw pixels must allocate it
            // again.
            size = '';
            return;
          }
          const { width, height, pixels } = picture;
          // One byte for each point means red alone: 256 x 144 pixels in 36864 bytes. A single
          // point in four bytes counts as RGBA.
          const isRed = pixels.length === width * height;
          const format = isRed ? gl.RED : gl.RGBA;
          // To fill a texture is much cheaper than to make it anew.
          if (size === `${width}x${height}`) {
            const place = [gl.TEXTURE_2D, 0, 0, 0, width, height] as const;
            gl.texSubImage2D(...place, format, gl.UNSIGNED_BYTE, pixels);
          } else {
            const place = [gl.TEXTURE_2D, 0, isRed ? gl.R8 : gl.RGBA, width, height, 0] as const;
            gl.texImage2D(...place, format, gl.UNSIGNED_BYTE, pixels);
            size = `${width}x${height}`;
          }
        },
      };
    },

    /** Kept as long as the size stays the same. `isNew` tells that nothing was drawn into it yet. */
    target() {
      let target: Target | undefined;
      return (width: number, height: number): Target & { isNew: boolean } => {
        if (target?.width === width && target.height === height) return { ...target, isNew: false };
        // A new size reuses both texture and framebuffer, so each is put on the undo list only
        // once. The old content is lost, which `isNew` tells the caller: the refiner then takes
        // the new mask whole, and the compositor blurs again.
        const texture = target?.texture ?? createTexture();
        gl.activeTexture(gl.TEXTURE0);
        gl.bindTexture(gl.TEXTURE_2D, texture);
        const place = [gl.TEXTURE_2D, 0, gl.RGBA, width, height, 0] as const;
        gl.texImage2D(...place, gl.RGBA, gl.UNSIGNED_BYTE, null);
        const framebuffer = target?.framebuffer ?? gl.createFramebuffer();
        if (!target) undo.push(() => gl.deleteFramebuffer(framebuffer));
        gl.bindFramebuffer(gl.FRAMEBUFFER, framebuffer);
        gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0, gl.TEXTURE_2D, texture, 0);
        gl.bindFramebuffer(gl.FRAMEBUFFER, null);
        target = { width, height, texture, framebuffer };
        return { ...target, isNew: true };
      };
    },

    isLost: () => gl.isContextLost(),

    dispose(): void {
      // Emptying the list makes a second call do nothing. The latest goes first, and the context
      // itself stays for others on the canvas.
      for (const free of undo.splice(0).reverse()) free();
    },
  };
}

/**
 * The options count only for the first call that makes the context; later ones get it as it is. A
 * canvas that already has another kind of context gives null.
 */
function contextOf(canvas: DrawingCanvas): WebGL2RenderingContext {
  const context = canvas.getContext('webgl2', {
    antialias: false,
    depth: false,
    premultipliedAlpha: false,
    powerPreference: 'high-performance',
  });
  if (!context) throw new Error('This canvas has no WebGL2');
  return context as WebGL2RenderingContext;
}
