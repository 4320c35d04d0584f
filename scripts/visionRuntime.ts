import { createReadStream, readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import type { Plugin } from 'vite';

const PACKAGE = new URL('../node_modules/@mediapipe/tasks-vision/', import.meta.url);

/** The runtime fetches them by itself, under their own names. */
const FILES = ['vision_wasm_internal.js', 'vision_wasm_internal.wasm'];

/**
 * It also reports to its maker how it is used. It only ever posts such reports, and gives them up after
 * the first that fails.
 */
const KEEP_TO_ITSELF = `const fetch = (address, options) =>
  options?.method === 'POST' ? Promise.reject(new Error('No reports')) : globalThis.fetch(address, options);
`;

/** Lays the files of the runtime that finds people in pictures beside the page. */
export function visionRuntime(): Plugin {
  return {
    name: 'vision-runtime',
    // As it is, so that the change below reaches the page under development, too.
    config: () => ({ optimizeDeps: { exclude: ['@mediapipe/tasks-vision'] } }),
    transform: {
      filter: { id: /@mediapipe\/tasks-vision\/.*\.m?js/ },
      handler: (code) => ({ code: KEEP_TO_ITSELF + code, map: null }),
    },
    generateBundle() {
      for (const name of FILES) {
        const source = readFileSync(new URL(`wasm/${name}`, PACKAGE));
        this.emitFile({ type: 'asset', fileName: `models/wasm/${name}`, source });
      }
    },
    configureServer({ middlewares }) {
      middlewares.use('/models/wasm', (request, response, next) => {
        const name = FILES.find((file) => request.url === `/${file}`);
        if (!name) return next();
        const type = name.endsWith('.js') ? 'text/javascript' : 'application/wasm';
        response.setHeader('Content-Type', type);
        createReadStream(fileURLToPath(new URL(`wasm/${name}`, PACKAGE))).pipe(response);
      });
    },
  };
}
