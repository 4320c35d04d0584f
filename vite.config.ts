import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { visionRuntime } from './scripts/visionRuntime.ts';

/** The one page that every window loads. */
export default defineConfig({
  root: 'renderer',
  base: '/',
  publicDir: '../resources/page',
  plugins: [react(), visionRuntime()],
  server: { host: 'localhost', port: 5173, strictPort: true },
  build: {
    outDir: '../dist',
    emptyOutDir: true,
    target: 'chrome120',
    modulePreload: { polyfill: false },
    chunkSizeWarningLimit: 1500,
    rolldownOptions: {
      treeshake: {
        // A feature's door leads to all of it; a window loads only what it uses from there.
        moduleSideEffects: [
          { test: /\/core\/ui\/index\.ts$/, sideEffects: true },
          { test: /\/renderer\/(?!.*node_modules).*\.tsx?$/, sideEffects: false },
        ],
      },
    },
  },
});
