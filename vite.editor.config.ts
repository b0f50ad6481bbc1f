import { defineConfig } from 'vite';
import { emitEditorFiles } from './scripts/editorFiles/plugins.ts';
import studio from './vite.config.ts';

/**
 * The video editor's page, built beside the studio's. In one build the two would share scripts: either the home would
 * come in more pieces, or the editor's frame would run the studio's.
 */
export default defineConfig({
  ...studio,
  plugins: [studio.plugins, emitEditorFiles()],
  build: {
    ...studio.build,
    emptyOutDir: false,
    copyPublicDir: false,
    rollupOptions: { ...studio.build?.rollupOptions, input: { lumaro: 'lumaro/index.html' }, output: {} },
  },
});
