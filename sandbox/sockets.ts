import type { Server } from 'node:http';
import { type WebSocket, WebSocketServer } from 'ws';
import { isKnownKey, type SiteState } from './site/state';

/** The functions that answer sockets, by path. */
export type SocketRoutes = Map<string, (socket: WebSocket) => void>;

/** Lets callers with a known key open the routes' sockets. Answers how to end them all. */
export function serveSockets(server: Server, routes: SocketRoutes, site: SiteState): () => void {
  const sockets = new WebSocketServer({ noServer: true });
  server.on('upgrade', (request, connection, head) => {
    const route = routes.get(new URL(request.url ?? '/', 'http://sandbox').pathname);
    const isAllowed = isKnownKey(site, request.headers.authorization?.replace(/^Bearer\s+/i, ''));
    if (route && isAllowed)
      sockets.handleUpgrade(request, connection, head, socket =>
        route(socket.on('error', () => socket.terminate())),
      );
    else connection.end(`HTTP/1.1 ${route ? '401 Unauthorized' : '404 Not Found'}\r\n\r\n`);
  });
  return () => {
    for (const socket of sockets.clients) socket.terminate();
  };
}
