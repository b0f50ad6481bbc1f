import { readFile } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { pictureRoadPath, vectorRoadPath } from '@/common/bridge/roads';
import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import { redactUrl } from '@/common/redact';
import { refuseForeignDocument } from '@/common/webPage';
import { fetchBytes } from '../../http/fetchBytes';
import { largestVector, type VectorPictures } from '../../storage/vectorPictures';

const log = createLog('shell');

async function readBody(request: IncomingMessage): Promise<Buffer | undefined> {
  const pieces: Buffer[] = [];
  let size = 0;
  for await (const piece of request) {
    size += piece.length;
    if (size > largestVector) return undefined;
    pieces.push(piece);
  }
  return Buffer.concat(pieces);
}

/** Pictures that a page must not draw, or not look into, as ones that it may draw. True when it has answered. */
export function createPictureRoads(vectors: VectorPictures) {
  function send(response: ServerResponse, body: Uint8Array, type: string): void {
    response.writeHead(200, {
      'Content-Type': type,
      'Content-Length': body.length,
      'X-Content-Type-Options': 'nosniff',
      'Content-Security-Policy': 'sandbox',
    });
    response.end(body);
  }

  async function sendBitmap(response: ServerResponse, vector: Uint8Array | undefined): Promise<void> {
    const bitmap = vector && (await vectors.findForBytes(vector));
    if (bitmap) send(response, await readFile(bitmap), 'image/png');
    else response.writeHead(415).end();
  }

  async function sendPicture(response: ServerResponse, address: string): Promise<void> {
    try {
      const { buffer, contentType } = await fetchBytes(address);
      await refuseForeignDocument(new Blob([new Uint8Array(buffer)]));
      if (contentType.startsWith('image/svg')) await sendBitmap(response, buffer);
      else send(response, buffer, contentType.startsWith('image/') ? contentType : 'image/png');
    } catch (error) {
      log.info('picture failed:', redactUrl(address), errorMessage(error));
      response.writeHead(502).end();
    }
  }

  return async (request: IncomingMessage, response: ServerResponse): Promise<boolean> => {
    const { url = '', method } = request;
    if (url === vectorRoadPath && method === 'POST') await sendBitmap(response, await readBody(request));
    else if (url.startsWith(pictureRoadPath)) await sendPicture(response, url.slice(pictureRoadPath.length));
    else return false;
    return true;
  };
}
