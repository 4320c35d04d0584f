import { fileURLToPath } from 'node:url';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { visionRuntime } from './scripts/visionRuntime.ts';

const pageFile = (name: string) => fileURLToPath(new URL(`renderer/${name}`, import.meta.url));

/** The one page that every window loads, and the one for guests of a meeting in their own browsers. */
export default defineConfig({
  root: 'renderer',
  base: '/',
  publicDir: '../resources/page',
  plugins: [react(), visionRuntime()],
  css: {
    // Leaves `:dir()` (4) as it is: for older browsers it would go by the page's language, not by each text.
    lightningcss: { exclude: 4 },
  },
  server: { host: 'localhost', port: 5173, strictPort: true },
  build: {
    outDir: '../dist',
    emptyOutDir: true,
    // Guests come with browsers of their own. Older ones don't know the colours of the page's styles.
    target: ['chrome111', 'firefox113', 'safari16.4'],
    modulePreload: { polyfill: false },
    chunkSizeWarningLimit: 1500,
    rolldownOptions: {
      input: [pageFile('index.html'), pageFile('guest.html')],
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
