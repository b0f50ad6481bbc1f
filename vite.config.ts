import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { alias } from './build.shared.ts';

/** The pages: the studio itself and the widget gallery. */
export default defineConfig({
  plugins: [react()],
  resolve: { alias },
  build: {
    outDir: 'dist/pages',
    target: 'chrome120',
    chunkSizeWarningLimit: 1500,
    rollupOptions: {
      input: { index: 'index.html', gallery: 'gallery.html' },
      // Directives to a compiler that has done its work already.
      onwarn: (warning, warn) => warning.code !== 'MODULE_LEVEL_DIRECTIVE' && warn(warning),
    },
  },
});
