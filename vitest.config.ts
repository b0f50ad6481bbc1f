import { ServerResponse } from 'node:http';
import { availableParallelism } from 'node:os';
import { join } from 'node:path';
import react from '@vitejs/plugin-react';
import { playwright } from '@vitest/browser-playwright';
import type { Plugin } from 'vite';
import { defineConfig } from 'vitest/config';
import { alias } from './build.shared.ts';
import { findChromium } from './scripts/system-programs.mjs';
import { ffmpegCommand } from './tests/builders/ffmpegCommand.ts';

const builtSandbox = join(import.meta.dirname, 'dist/host/sandbox.js');

/** Each file of page tests is a page of its own, and asked for hundreds of modules that the browser had already. */
const modulesStayInTheBrowser: Plugin = {
  name: 'modules-stay-in-the-browser',
  configureServer({ config, middlewares }) {
    // Whoever watches the tests changes the modules.
    if (config.server.watch !== null) return;
    middlewares.use((request, response, next) => {
      if (/^\/(src|tests|node_modules)\//.test(request.url ?? '')) {
        // Past Vitest, which forbids it for packages, and before Vite, which does for the rest.
        const setHeader = ServerResponse.prototype.setHeader.bind(response);
        setHeader('Cache-Control', 'max-age=3600, immutable');
        response.setHeader = (name, value) =>
          name.toLowerCase() === 'cache-control' ? response : setHeader(name, value);
      }
      next();
    });
  },
};

/**
 * `name.test.ts` runs in Node, `name.browser.test.ts(x)` in the real browser (one browser serves all files), and
 * each file of `tests/journeys` drives a running studio of its own.
 */
export default defineConfig({
  test: {
    // What a passing test logs hides what a failing one says.
    silent: 'passed-only',
    // Read here only. On a busy machine the first page takes over a minute, and a run that gives up tests nothing.
    browser: { connectTimeout: 300_000 },
    projects: [
      {
        resolve: { alias },
        test: {
          name: 'logic',
          environment: 'node',
          setupFiles: ['tests/patientWaits.ts', 'src/workbenches/nodeKinds.ts'],
          // Every core is busy while all tests run, and some wait for ffmpeg.
          testTimeout: 60_000,
          hookTimeout: 60_000,
          expect: { poll: { timeout: 10_000 } },
          include: ['{src,sandbox,scripts,tests}/**/*.test.{ts,tsx}'],
          exclude: ['**/*.browser.test.*', 'tests/journeys/**'],
        },
      },
      {
        plugins: [react(), modulesStayInTheBrowser],
        // Found only while tests run, it would reload the page under one of them.
        optimizeDeps: { include: ['react-dom/client'] },
        resolve: { alias },
        test: {
          name: 'page',
          // Without a graphics card the processor draws, and at a busy hour that takes long.
          testTimeout: 90_000,
          expect: { poll: { timeout: 10_000 } },
          include: ['src/**/*.browser.test.{ts,tsx}'],
          setupFiles: [
            'tests/emptyBrowser.ts',
            'tests/patientWaits.ts',
            'src/workbenches/nodeKinds.ts',
            'src/kit/theme/base.css',
            'src/kit/theme/layout.css',
          ],
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            commands: { ffmpeg: ffmpegCommand },
            provider: playwright({ launchOptions: { executablePath: findChromium() } }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
      {
        // Built like the studio: its hundreds of modules took each file several seconds.
        resolve: { alias: { '@sandbox/server': builtSandbox, ...alias } },
        test: {
          name: 'journeys',
          server: { deps: { external: [/\/dist\/host\//] } },
          environment: 'node',
          // Elsewhere the browser loses the names of picked files that aren't ASCII.
          env: { LC_ALL: 'C.UTF-8' },
          include: ['tests/journeys/**/*.test.ts'],
          expect: { poll: { timeout: 10_000 } },
          testTimeout: 120_000,
          hookTimeout: 120_000,
          // A host, a browser and a sandbox for each file: together they keep about two cores busy.
          maxWorkers: Math.max(1, Math.floor(availableParallelism() / 2)),
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});
