import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build, preview } from 'vite';

/** Serves a page of this folder, built as the studio is: the development server's React is slower. */
export async function serveBuiltPage(name: string) {
  const built = await mkdtemp(join(tmpdir(), 'tavrel-bench-'));
  await build({
    root: join(import.meta.dirname, '..'),
    publicDir: false,
    logLevel: 'error',
    build: {
      outDir: built,
      emptyOutDir: true,
      rollupOptions: { input: join(import.meta.dirname, name) },
    },
  });
  const server = await preview({
    build: { outDir: built },
    preview: { port: 0, host: '127.0.0.1' },
    logLevel: 'error',
  });
  return {
    address: `${server.resolvedUrls?.local[0]}bench/${name}`,
    async stop() {
      await new Promise(resolve => server.httpServer.close(resolve));
      await rm(built, { recursive: true, force: true });
    },
  };
}
