// The files beside the video editor's page that are made when it is built, and so aren't kept in the repository.
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Plugin } from 'vite';
import { soundNames, synthesiseSound } from './sounds.ts';

/** The editor's files by their paths under the studio's origin. */
async function listEditorFiles(root: string): Promise<Map<string, () => Promise<Uint8Array | string>>> {
  const files = new Map<string, () => Promise<Uint8Array | string>>();

  files.set('lumaro/effects/preview.jpg', async () => {
    const { default: sharp } = await import('sharp');
    return sharp(join(root, 'scripts/editorFiles/effectPhoto.svg')).jpeg({ quality: 90 }).toBuffer();
  });

  for (const name of soundNames) files.set(`lumaro/sounds/${name}.wav`, async () => synthesiseSound(name));

  const flags = join(root, 'node_modules/flag-icons/flags/4x3');
  for (const name of await readdir(flags)) {
    // The flags come with a view box only, and a sticker needs a size of its own.
    files.set(`lumaro/flags/${name}`, async () =>
      (await readFile(join(flags, name), 'utf8')).replace('<svg ', '<svg width="640" height="480" '),
    );
  }
  return files;
}

export function emitEditorFiles(): Plugin {
  return {
    name: 'emit-editor-files',
    async generateBundle() {
      for (const [fileName, make] of await listEditorFiles(this.environment.config.root))
        this.emitFile({ type: 'asset', fileName, source: await make() });
    },
  };
}

/** Serves the editor's files from the development server. */
export function serveEditorFiles(): Plugin {
  return {
    name: 'serve-editor-files',
    apply: 'serve',
    // The page's policy would keep it from hearing of saved changes.
    transformIndexHtml: (html, { path }) =>
      path.startsWith('/lumaro/') ? html.replace("connect-src 'self'", '$& ws://127.0.0.1:*') : html,
    async configureServer({ config, middlewares }) {
      const files = await listEditorFiles(config.root);
      middlewares.use(({ url = '' }, response, next) => {
        const make = files.get(url.slice(1));
        if (!make) return next();
        // The browser tells the other kinds by their bytes.
        if (url.endsWith('.svg')) response.setHeader('Content-Type', 'image/svg+xml');
        make().then(content => response.end(content), next);
      });
    },
  };
}
