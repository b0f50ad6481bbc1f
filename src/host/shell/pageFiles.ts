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

/** Only the studio's own scripts run in its pages: whoever runs one there can read the user's files. */
const contentPolicy = "script-src 'self' 'wasm-unsafe-eval' blob:; object-src 'none'; base-uri 'none'";

export interface PageScripts {
  /** Runs in every page before its own scripts. */
  startup: string;
  /** Runs in every worker before its own script. */
  worker: string;
}

export const startupPath = '/~startup.js';

/** The file that a request path names, or nothing when it leads out of the folder. */
export function pathInside(folder: string, requestPath: string): string | undefined {
  try {
    const path = normalize(join(folder, decodeURIComponent(requestPath)));
    return path.startsWith(folder + sep) && !path.includes('\0') ? path : undefined;
  } catch {
    return undefined;
  }
}

/** Serves the built pages, with the studio's start-up script put into each. */
export function createPageFiles(folder: string, scripts: PageScripts) {
  return async function servePageFile(request: IncomingMessage, response: ServerResponse, path: string) {
    const headers = { 'X-Content-Type-Options': 'nosniff', 'Cache-Control': 'no-cache' };
    if (path === startupPath) {
      response.writeHead(200, { ...headers, 'Content-Type': codeTypes.js });
      return void response.end(scripts.startup);
    }
    const file = pathInside(folder, path === '/' ? '/index.html' : path);
    const bytes = file && (await readFile(file).catch(() => undefined));
    if (!bytes) {
      response.writeHead(404, { 'Content-Type': 'text/plain' });
      return void response.end('Not found');
    }
    const extension = extensionOf(file);
    const type = codeTypes[extension] ?? mimeTypeForExtension(extension) ?? 'application/octet-stream';
    // The build puts a fingerprint into the names of what lies here.
    if (path.startsWith('/assets/')) headers['Cache-Control'] = 'max-age=31536000, immutable';
    let body: Buffer | string = bytes;
    if (extension === 'html') {
      body = bytes.toString('utf8').replace('<head>', `<head><script src="${startupPath}"></script>`);
      Object.assign(headers, { 'Content-Security-Policy': contentPolicy });
    } else if (/^(shared|service)?worker$/.test(String(request.headers['sec-fetch-dest']))) {
      body = scripts.worker + bytes.toString('utf8');
      headers['Cache-Control'] = 'no-store';
    }
    response.writeHead(200, { ...headers, 'Content-Type': type, 'Content-Length': Buffer.byteLength(body) });
    response.end(body);
  };
}
