import react from '@vitejs/plugin-react';
import { defineConfig, type Plugin } from 'vite';
import { alias } from './build.shared.ts';
import manifest from './package.json' with { type: 'json' };
import { serveEditorFiles } from './scripts/editorFiles/plugins.ts';

/** By it an open page of the browser edition tells which version has been deployed since. */
const versionTag: Plugin = {
  name: 'version-tag',
  transformIndexHtml: () => [
    { tag: 'meta', attrs: { name: 'version', content: manifest.version }, injectTo: 'head' },
  ],
};

/** The runtime of models is large, and few need it: the host downloads it when it is first used. */
const modelRuntimeElsewhere: Plugin = {
  name: 'model-runtime-elsewhere',
  enforce: 'pre',
  transform(code, id) {
    if (!id.includes('onnxruntime-web')) return;
    return {
      code: code.replaceAll(
        'new URL("ort-wasm-simd-threaded.wasm",import.meta.url)',
        'new URL(self.location.href)',
      ),
      map: null,
    };
  },
};

/** The studio's page. The widget gallery is for those who work on it: the development server has it. */
export default defineConfig({
  plugins: [react(), versionTag, serveEditorFiles()],
  resolve: { alias },
  worker: { format: 'es', plugins: () => [modelRuntimeElsewhere] },
  // A library that the development server finds only when it is first used reloads the whole studio.
  optimizeDeps: { entries: ['*.html', 'lumaro/index.html'] },
  build: {
    outDir: 'dist/pages',
    // The desktop's own window, and the browser edition on every iPhone and iPad.
    target: ['chrome120', 'safari17.4'],
    chunkSizeWarningLimit: 1500,
    rollupOptions: {
      input: { index: 'index.html' },
      // What the home needs comes as one script and one style sheet, however many screens share parts of it.
      output: { codeSplitting: { groups: [{ name: 'home', tags: ['$initial'] }] } },
      // Directives to a compiler that has done its work already.
      onwarn: (warning, warn) => warning.code !== 'MODULE_LEVEL_DIRECTIVE' && warn(warning),
    },
  },
});
