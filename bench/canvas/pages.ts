import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Browser, Page } from 'playwright';
import { build } from 'vite';
import { alias } from '../../build.shared';

/** One script of a page's module, built as the studio is. */
async function bundle(name: string, folder: string): Promise<string> {
  await build({
    configFile: false,
    publicDir: false,
    logLevel: 'error',
    resolve: { alias },
    define: { 'process.env.NODE_ENV': '"production"' },
    build: {
      outDir: folder,
      emptyOutDir: false,
      lib: {
        entry: join(import.meta.dirname, name),
        name: 'bench',
        formats: ['iife'],
        fileName: () => `${name}.js`,
        cssFileName: 'page',
      },
      rollupOptions: { onwarn() {} },
    },
  });
  return join(folder, `${name}.js`);
}

export async function openPage(browser: Browser, folder: string, address: string): Promise<Page> {
  const page = await browser.newPage({ viewport: { width: 1400, height: 900 } });
  page.setDefaultTimeout(120_000);
  await page.addInitScript({ path: await bundle('hand.page.ts', folder) });
  await page.goto(address);
  return page;
}

/** Writes the bare kit's page beside the pictures, and answers its address. */
export async function writeBareKitPage(
  folder: string,
  pane: { width: number; height: number },
): Promise<string> {
  await bundle('bareKit.page.tsx', folder);
  const path = join(folder, 'bareKit.html');
  await writeFile(
    path,
    `<!doctype html><meta charset="utf-8"><link rel="stylesheet" href="page.css"><body style="margin:0">` +
      `<div id="root" style="width:${pane.width}px;height:${pane.height}px"></div><script src="bareKit.page.tsx.js"></script>`,
  );
  return pathToFileURL(path).href;
}
