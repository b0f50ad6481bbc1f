import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Duplex } from 'node:stream';
import { allMembers, channelOf, memberKind } from '@/common/bridge/members';
import { assetRoadPath, blockingRoadPath, bridgePath, forgetStoragePath } from '@/common/bridge/roads';
import { createLog } from '@/common/log';
import type { AssetRequestHandler } from '../../storage/assetProtocol';
import type { Access } from './access';
import type { AgentRoad } from './agentRoad';
import type { BridgeSocket } from './bridgeSocket';
import type { GatewayRoad } from './gatewayRoad';

const log = createLog('shell');

/** The page that the window shows first. It waits until the browser has its secret, and leads to the studio. */
export const windowStartPath = '/~open';

/** No other member can be called by an address: a picture in a text from elsewhere could then quit the studio. */
const blockingRequests = new Map(
  allMembers
    .filter(member => memberKind(member) === 'blocking')
    .map(channelOf)
    .map(channel => [blockingRoadPath + channel, channel]),
);

export interface ServerParts {
  access: Access;
  /** Gives the studio's own window its secret; false when there is no window. */
  admitWindow(): Promise<boolean>;
  bridge: BridgeSocket;
  answerAsset: AssetRequestHandler;
  gatewayRoad: GatewayRoad;
  agentRoad: AgentRoad;
  answerPicture(request: IncomingMessage, response: ServerResponse): Promise<boolean>;
  servePageFile(request: IncomingMessage, response: ServerResponse): Promise<void>;
}

/**
 * The window loses its secret when the browser's network process ends, and the browser goes on with a new one. What
 * comes without the secret is refused as ever; what the window then sends again has it.
 */
const admitAgain = async ({ access, admitWindow }: ServerParts, request: IncomingMessage): Promise<boolean> =>
  !access.isForeign(request) && admitWindow();

async function answer(parts: ServerParts, request: IncomingMessage, response: ServerResponse) {
  const { access, bridge, answerAsset, gatewayRoad, servePageFile } = parts;
  const url = request.url ?? '/';
  // First: nothing else is served under the agent's name.
  if (parts.agentRoad.accept(request, response)) return;
  if (gatewayRoad.accept(request, response) || access.admit(request, response)) return;
  if (url === windowStartPath) {
    await parts.admitWindow();
    return void response.writeHead(303, { Location: '/' }).end();
  }
  const reason = access.refusal(request);
  if (reason) {
    if (await admitAgain(parts, request)) {
      return void response.writeHead(307, { Location: access.origin + url }).end();
    }
    response.writeHead(403, { 'Content-Type': 'text/plain; charset=utf-8' });
    return void response.end(reason);
  }
  if (url.startsWith(assetRoadPath)) {
    const target = url.slice(assetRoadPath.length);
    const { status, headers, sendBody } = await answerAsset(target, request.method ?? 'GET', request.headers);
    response.writeHead(status, headers);
    return sendBody ? sendBody(response) : void response.end();
  }
  if (await parts.answerPicture(request, response)) return;
  const blockingChannel = blockingRequests.get(url);
  if (blockingChannel) {
    const value = await bridge.ask(blockingChannel);
    return void response.end(JSON.stringify(value ?? null));
  }
  // Only a POST clears: a picture in a text from elsewhere could send a GET.
  if (url === forgetStoragePath && request.method === 'POST') {
    return void response.writeHead(204, { 'Clear-Site-Data': '"storage"' }).end();
  }
  return servePageFile(request, response);
}

async function openSocket(parts: ServerParts, request: IncomingMessage, socket: Duplex, head: Buffer) {
  const { access, agentRoad, bridge } = parts;
  if (agentRoad.acceptSocket(request, socket, head)) return;
  if (request.url !== bridgePath || access.refusal(request) || !request.headers.origin) {
    await admitAgain(parts, request);
    socket.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\nContent-Length: 0\r\n\r\n');
  } else {
    bridge.accept(request, socket, head);
  }
}

export interface StudioServer {
  port: number;
  /** Requests that came before have waited for it. */
  serve(parts: ServerParts): void;
  stop(): Promise<void>;
}

/** The studio's own origin, on a loopback port. */
export async function listen(port: number): Promise<StudioServer> {
  let serve: StudioServer['serve'] = () => {};
  const ready = new Promise<ServerParts>(resolve => {
    serve = resolve;
  });
  // Another page of this machine may leave cookies here, which must not keep the studio's own from being read.
  const server = createServer({ maxHeaderSize: 1024 * 1024 }, async (request, response) => {
    try {
      await answer(await ready, request, response);
    } catch (error) {
      // A page that goes away while its media loads is no fault.
      if (!response.destroyed) log.warn('request failed:', error);
      response.destroy();
    }
  });
  // Pages send whole videos, and streamed answers take minutes.
  server.requestTimeout = 0;
  server.on('upgrade', async (request, socket, head) => {
    socket.on('error', () => {});
    await openSocket(await ready, request, socket, head);
  });
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(port, '127.0.0.1', resolve);
  });
  return {
    port: (server.address() as AddressInfo).port,
    serve,
    async stop() {
      const closed = new Promise(resolve => server.close(resolve));
      server.closeAllConnections();
      void ready.then(({ bridge }) => bridge.stop());
      await closed;
    },
  };
}
