import type { IncomingHttpHeaders } from 'node:http';
import type { Readable } from 'node:stream';
import type { HostPaths } from '../services';
import type { HostStorage } from './hostStorage';

export interface AssetAnswer {
  status: number;
  headers: Record<string, string>;
  /** Pipe it with `pipeline`, so that a page that goes away closes the file. */
  body?: Readable;
}

/** Answers one request: `target` is the text after "asset://", still percent-encoded. Never rejects. */
export type AssetRequestHandler = (
  target: string,
  method: string,
  headers: IncomingHttpHeaders,
) => Promise<AssetAnswer>;

/** The handler of `asset:` addresses. Whoever routes requests to it has tested who sent them. */
export declare function registerAssetProtocol(paths: HostPaths, storage: HostStorage): AssetRequestHandler;
