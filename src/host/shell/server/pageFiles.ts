import { readFile } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { join, normalize, sep } from 'node:path';
import { extensionOf, mimeTypeForExtension } from '@/common/mediaTypes';

const codeTypes: Record<string, string> = {
  html: 'text/html; charset=utf-8',
  js: 'text/javascript; charset=utf-8',
  mjs: 'text/javascript; charset=utf-8',
  css: 'text/css; charset=utf-8',
  wasm: 'application/wasm',
  woff2: 'font/woff2',
  map: 'application/json',
};

export interface PageFile {
  body: Buffer | string;
  headers: Record<string, string>;
}

/** The file behind a request, or nothing. */
export type PageSource = (request: IncomingMessage) => Promise<PageFile | undefined>;

export interface PageScripts {
  /** Runs in every page before its own scripts. */
  startup: string;
  /** Runs in every worker before its own script. */
  worker: string;
}

const startupPath = '/~startup.js';

/** The file that a request path names, or nothing when it leads out of the folder. */
function pathInside(folder: string, requestPath: string): string | undefined {
  try {
    const path = normalize(join(folder, decodeURIComponent(requestPath)));
    return path.startsWith(folder + sep) && !path.includes('\0') ? path : undefined;
  } catch {
    return undefined;
  }
}

/** Only the studio's own scripts run in its pages: whoever runs one there can read the user's files. */
const contentPolicy = (scripts: readonly string[]) =>
  `script-src ${["'self'", "'wasm-unsafe-eval'", 'blob:', ...scripts].join(' ')}; object-src 'none'; base-uri 'none'`;

/** The pages as they were built. Scripts may also come from the given origins. */
export function builtPages(folder: string, scripts: readonly string[] = []): PageSource {
  return async ({ url = '/' }) => {
    const path = url.replace(/\?.*$/s, '');
    const file = pathInside(folder, path === '/' ? '/index.html' : path);
    const body = file && (await readFile(file).catch(() => undefined));
    if (!body) return undefined;
    const extension = extensionOf(file);
    return {
      body,
      headers: {
        'Content-Type': codeTypes[extension] ?? mimeTypeForExtension(extension) ?? 'application/octet-stream',
        // The build puts a fingerprint into the names of what lies in this folder.
        'Cache-Control': path.startsWith('/assets/') ? 'max-age=31536000, immutable' : 'no-cache',
        ...(extension === 'html' && { 'Content-Security-Policy': contentPolicy(scripts) }),
      },
    };
  };
}

/** The pages as the development server makes them, with every change at once. */
export function developmentPages(server: string): PageSource {
  return async ({ url = '/', headers: { accept = '*/*' } }) => {
    const answer = await fetch(new URL(url, server), { headers: { accept } });
    if (!answer.ok) return undefined;
    const type = answer.headers.get('content-type') ?? 'application/octet-stream';
    const body = Buffer.from(await answer.arrayBuffer());
    return { body, headers: { 'Content-Type': type, 'Cache-Control': 'no-cache' } };
  };
}

/** Serves the pages with the host's scripts in front of their own. */
export function createPageFiles(
  source: PageSource,
  scripts: PageScripts | Promise<PageScripts>,
  /** Other origins that may stand in a frame of the studio. No page in a frame can lead it elsewhere. */
  frames: readonly string[] = [],
) {
  const framePolicy = `frame-src ${["'self'", 'blob:', ...frames].join(' ')}`;

  async function find(request: IncomingMessage): Promise<PageFile | undefined> {
    if (request.url === startupPath) {
      return { body: (await scripts).startup, headers: { 'Content-Type': codeTypes.js ?? '' } };
    }
    const file = await source(request);
    if (file?.headers['Content-Type']?.startsWith('text/html')) {
      file.body = String(file.body).replace('<head>', `<head><script src="${startupPath}"></script>`);
      const policy = file.headers['Content-Security-Policy'];
      file.headers['Content-Security-Policy'] = policy ? `${policy}; ${framePolicy}` : framePolicy;
    } else if (file && /^(shared)?worker$/.test(String(request.headers['sec-fetch-dest']))) {
      file.body = (await scripts).worker + file.body;
      file.headers['Cache-Control'] = 'no-store';
    }
    return file;
  }

  return async function servePageFile(request: IncomingMessage, response: ServerResponse) {
    const file = await find(request);
    const { body, headers } = file ?? { body: 'Not found', headers: { 'Content-Type': 'text/plain' } };
    response.writeHead(file ? 200 : 404, {
      ...headers,
      'Content-Length': Buffer.byteLength(body),
      'X-Content-Type-Options': 'nosniff',
    });
    response.end(body);
  };
}
