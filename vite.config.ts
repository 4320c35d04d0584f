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
  },
});
