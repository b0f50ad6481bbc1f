import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { pipeline } from 'node:stream/promises';
import { assetRoadPath, blockingRoadPath, bridgePath } from '@/common/bridge/roads';
import { createLog } from '@/common/log';
import type { AssetRequestHandler } from '../storage/assetProtocol';
import type { Access } from './access';
import type { BridgeSocket } from './bridgeSocket';
import type { GatewayRoad } from './gatewayRoad';

const log = createLog('shell');

export interface StudioServer {
  port: number;
  stop(): Promise<void>;
}

/** What the window shows first. It needs no secret: it waits until the browser has one, and leads to the studio. */
export const windowStartPath = '/~open';

export interface ServerParts {
  access: Access;
  /** Resolves once the studio's own window may enter. */
  windowAdmitted?(): Promise<unknown>;
  bridge: BridgeSocket;
  answerAsset: AssetRequestHandler;
  gatewayRoad: GatewayRoad;
  servePageFile(request: IncomingMessage, response: ServerResponse, path: string): Promise<void>;
}

/** The studio's own origin, on a loopback port. */
export async function startServer(port: number, parts: ServerParts): Promise<StudioServer> {
  const { access, bridge, answerAsset, gatewayRoad, servePageFile } = parts;

  async function sendAsset(request: IncomingMessage, response: ServerResponse, target: string) {
    const { status, headers, body } = await answerAsset(target, request.method ?? 'GET', request.headers);
    response.writeHead(status, headers);
    // `pipeline` rejects when either side breaks off and destroys the streams, so an abandoned
    // download doesn't leave the body open.
    if (body) await pipeline(body, response);
    else response.end();
  }

  async function answer(request: IncomingMessage, response: ServerResponse) {
    // True from either means that the request is taken, so nothing below may touch the response.
    if (gatewayRoad.accept(request, response) || access.admit(request, response)) return;
    // Has to stand before the refusal check, because the window has no secret yet when it asks for
    // this path.
    if (request.url === windowStartPath && parts.windowAdmitted) {
      await parts.windowAdmitted();
      return void response.writeHead(303, { Location: '/' }).end();
    }
    const reason = access.refusal(request);
    if (reason) {
      response.writeHead(403, { 'Content-Type': 'text/plain; charset=utf-8' });
      return void response.end(reason);
    }
    const url = request.url ?? '/';
    if (url.startsWith(assetRoadPath)) return sendAsset(request, response, url.slice(assetRoadPath.length));
    if (url.startsWith(blockingRoadPath)) {
      const value = await bridge.ask(url.slice(blockingRoadPath.length));
      // `JSON.stringify(undefined)` gives no text at all, so a missing value is sent as `null`.
      return void response.end(JSON.stringify(value ?? null));
    }
    // Page files are looked up without the query: `/index.html?v=2` becomes `/index.html`.
    return servePageFile(request, response, url.replace(/\?.*$/s, ''));
  }

  const server = createServer((request, response) => {
    answer(request, response).catch(error => {
      // A page that goes away while its media loads is no fault.
      if (!response.destroyed) log.warn('request failed:', error);
      // The headers may be out already, when an error status can no longer be sent, so the
      // connection is cut.
      response.destroy();
    });
  });
  // Pages send whole videos, and streamed answers take minutes.
  server.requestTimeout = 0;
  server.on('upgrade', (request, socket, head) => {
    // Without a listener, a socket's error event would be thrown and could end the process.
    socket.on('error', () => {});
    // `refusal` lets a missing Origin header pass. Browsers send one with every WebSocket
    // handshake, so here it is required.
    if (request.url !== bridgePath || access.refusal(request) || !request.headers.origin) {
      return void socket.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\nContent-Length: 0\r\n\r\n');
    }
    bridge.accept(request, socket, head);
  });
  await new Promise<void>((resolve, reject) => {
    // A port that is already taken shows up as an error event, not as an exception from `listen`.
    server.once('error', reject);
    server.listen(port, '127.0.0.1', resolve);
  });
  return {
    port: (server.address() as AddressInfo).port,
    stop: () =>
      new Promise(resolve => {
        // `close` calls back only when every connection has ended, so the open ones are cut.
        // `closeAllConnections` leaves upgraded sockets alone, which is why the bridge is stopped
        // too.
        server.close(() => resolve());
        server.closeAllConnections();
        bridge.stop();
      }),
  };
}
