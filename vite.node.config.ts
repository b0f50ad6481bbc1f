import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { build, defineConfig, type Plugin } from 'vite';
import { alias } from './build.shared.ts';

/** `import code from './file?page-script'` gives the text of a script for a page: one file without imports. */
function pageScripts(): Plugin {
  const suffix = '?page-script';
  return {
    name: 'page-scripts',
    async load(id) {
      if (!id.endsWith(suffix)) return;
      const result = await build({
        configFile: false,
        logLevel: 'warn',
        publicDir: false,
        resolve: { alias },
        build: {
          write: false,
          target: 'chrome120',
          lib: { entry: id.slice(0, -suffix.length), formats: ['iife'], name: 'tavrelScript' },
        },
      });
      const [output] = [result].flat();
      if (!output || !('output' in output)) throw new Error('no output');
      return `export default ${JSON.stringify(output.output[0].code)}`;
    },
  };
}

/** The host downloads what the pages' runtime of models needs, and takes no other content than this. */
function modelRuntime() {
  const bytes = readFileSync(
    createRequire(import.meta.url).resolve('onnxruntime-web/ort-wasm-simd-threaded.wasm'),
  );
  return { sha256: createHash('sha256').update(bytes).digest('hex'), sizeBytes: bytes.length };
}

/** What runs in Node: the host process and the sandbox that stands in for the outside services. */
export default defineConfig({
  plugins: [pageScripts()],
  resolve: { alias },
  publicDir: false,
  define: { __MODEL_RUNTIME__: JSON.stringify(modelRuntime()) },
  // Read at every start: as a part of one file they load several times faster than from their folders. The zip
  // library's folder would be a seventh of a release.
  ssr: { noExternal: ['undici', 'ws', 'zod', '@zip.js/zip.js'] },
  build: {
    ssr: true,
    outDir: 'dist/host',
    target: 'node20',
    minify: false,
    sourcemap: true,
    rollupOptions: {
      input: {
        main: 'src/host/main.ts',
        launcher: 'src/host/update/launcher.ts',
        sandbox: 'sandbox/main.ts',
      },
      output: { entryFileNames: '[name].js', chunkFileNames: '[name]-[hash].js' },
    },
  },
});
