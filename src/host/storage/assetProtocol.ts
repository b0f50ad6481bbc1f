import { constants } from 'node:fs';
import { access, stat } from 'node:fs/promises';
import type { IncomingHttpHeaders } from 'node:http';
import { basename, join } from 'node:path';
import type { Writable } from 'node:stream';
import { storedForm } from '@/common/assetUrl';
import { mimeTypeForPath } from '@/common/mediaFolders';
import { extensionOf, mediaKindOf } from '@/common/mediaTypes';
import type { HostPaths } from '../services';
import { parseByteRange } from './byteRange';
import type { HostStorage } from './hostStorage';
import { decodePercent, isCacheName } from './mediaReferences';
import { isInsideFolder } from './paths';
import { isReadableMedium } from './readableMedia';
import { sendFileRange } from './sendFileRange';

export interface AssetAnswer {
  status: number;
  headers: Record<string, string>;
  /** Writes the body, if there is one, and ends the target. */
  sendBody?(target: Writable): Promise<void>;
}

/** Answers one request: `target` is the text after "asset://", still percent-encoded. Never rejects. */
export type AssetRequestHandler = (
  target: string,
  method: string,
  headers: IncomingHttpHeaders,
) => Promise<AssetAnswer>;

const commonHeaders = {
  'Access-Control-Allow-Origin': '*',
  // A picture or a page that someone else made must not run scripts with the rights of the studio's own pages.
  'Content-Security-Policy': 'sandbox',
  'X-Content-Type-Options': 'nosniff',
  Vary: 'Accept',
};

const refusal = (status: number, headers = {}): AssetAnswer => ({
  status,
  headers: { ...commonHeaders, 'Content-Length': '0', ...headers },
});

/** The handler of `asset:` addresses. Whoever routes requests to it has tested who sent them. */
export function registerAssetProtocol(
  { pages }: Pick<HostPaths, 'pages'>,
  storage: HostStorage,
): AssetRequestHandler {
  const mayServe = async (path: string) =>
    isInsideFolder(pages, path) || (await isReadableMedium(path, storage.places()));

  async function find(given: string) {
    const target = given.replace(/\/$/, '');
    const text = decodePercent(target)?.replace(/^\/+/, '/');
    if (!text || text.split(/[\\/]/).includes('..') || text.includes('\0')) return undefined;
    const shipped = isShipped(text) && (await fileAt(join(pages, text)));
    if (shipped) return shipped;
    const path = await storage.findLocalFile(`asset://${target}`);
    return path && (await mayServe(path)) ? fileAt(path) : undefined;
  }

  /** Pages draw what they get. The studio's own vector pictures are safe, and packages take every file as it is. */
  async function showable(file: FoundFile, accept: string | undefined): Promise<FoundFile | undefined> {
    const isOwn = extensionOf(file.path) !== 'svg' || isInsideFolder(pages, file.path);
    return isOwn || accept === storedForm ? file : fileAt(await storage.vectorPictures.find(file.path));
  }

  return async (target, method, headers) => {
    const found = await find(target);
    if (!found) return refusal(404);
    if (!(await isReadable(found.path))) return refusal(403);
    const file = await showable(found, headers.accept);
    if (!file) return refusal(415);
    const { path, size } = file;

    const caching = cachingHeaders(found);
    if (caching.ETag && headers['if-none-match'] === caching.ETag) {
      return { status: 304, headers: { ...commonHeaders, ...caching } };
    }
    const range = parseByteRange(headers.range, size);
    if (range.kind === 'unsatisfiable') return refusal(416, { 'Content-Range': range.contentRange });

    const { start, end } = range.kind === 'partial' ? range : { start: 0, end: size - 1 };
    return {
      status: range.kind === 'partial' ? 206 : 200,
      headers: {
        'Content-Type': mimeTypeForPath(path) ?? 'application/octet-stream',
        'Content-Length': String(end - start + 1),
        ...(range.kind === 'partial' && { 'Content-Range': range.contentRange }),
        'Accept-Ranges': 'bytes',
        ...caching,
        ...commonHeaders,
      },
      sendBody: method === 'HEAD' ? undefined : target => sendFileRange(path, start, end, target),
    };
  };
}

/** Whether an address may mean a picture or sound that comes with the pages. */
const isShipped = (text: string) =>
  /^\/?(comic|tts\/previews)\//.test(text) || (process.platform === 'win32' && /^\/(?![a-z]:)/i.test(text));

interface FoundFile {
  path: string;
  size: number;
  modified: number;
}

async function fileAt(path: string | undefined): Promise<FoundFile | undefined> {
  if (!path) return undefined;
  const stats = await stat(path).catch(() => undefined);
  return stats?.isFile() ? { path, size: stats.size, modified: stats.mtimeMs } : undefined;
}

function isReadable(path: string): Promise<boolean> {
  return access(path, constants.R_OK).then(
    () => true,
    () => false,
  );
}

/**
 * Pictures come back on the canvas again and again, so the browser may keep them: those named after their bytes for
 * good, others as long as they haven't changed. Videos and sounds would only fill its cache with second copies.
 */
function cachingHeaders({ path, size, modified }: FoundFile): Record<string, string> {
  if (mediaKindOf(path) !== 'image') return { 'Cache-Control': 'no-store' };
  const lifetime = isCacheName(basename(path)) ? 'max-age=31536000, immutable' : 'no-cache';
  return { 'Cache-Control': lifetime, ETag: `"${size}-${modified}"` };
}
