import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';

/** The one page that every window loads. */
export default defineConfig({
  root: 'renderer',
  base: '/',
  publicDir: '../resources/page',
  plugins: [react()],
  server: { host: 'localhost', port: 5173, strictPort: true },
  build: {
    outDir: '../dist',
    emptyOutDir: true,
    target: 'chrome120',
    modulePreload: { polyfill: false },
    chunkSizeWarningLimit: 1500,
    rolldownOptions: {
      onwarn(warning, warn) {
        // Some modules import each other late, so that neither has to be there first.
        if (warning.code !== 'INEFFECTIVE_DYNAMIC_IMPORT') warn(warning);
      },
    },
  },
});
