import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { captchaOrigin } from '@/common/captchaOrigin';
import { builtPages } from '@/host/shell/server/pageFiles';
import { createRouter, readRequest, type SandboxReply, send } from '../router';
import { adminFailure } from '../site/adminAccess';
import { forward } from './forward';
import { addWebMediaRoutes } from './mediaRoutes';
import { addSessionRoutes } from './sessionRoutes';
import type { Services } from './sessions';

export interface WebOptions {
  /** Part of the pages' origin, and so of where a browser keeps their databases. */
  port: number;
  /** The folder of the built pages. */
  pages: string;
}

export interface WebBackEnd {
  address: string;
  stop(): Promise<void>;
}

/** The browser adds the session's cookie to what pages of other ports send, and they can't add a header. */
function isForeign({ method, url = '', headers }: IncomingMessage): boolean {
  const isLocal = /^(localhost|127\.0\.0\.1):\d+$/.test(headers.host ?? '');
  if (!isLocal || (headers.origin && headers.origin !== `http://${headers.host}`)) return true;
  return method !== 'GET' && method !== 'HEAD' && url.startsWith('/api/') && !headers['x-requested-with'];
}

/** The browser edition's origin: the built pages as they are, and their back end in front of the sandbox. */
export async function startWebBackEnd(services: Services, { port, pages }: WebOptions): Promise<WebBackEnd> {
  const findPageFile = builtPages(pages, [captchaOrigin]);
  const router = createRouter();
  addSessionRoutes(router, services);
  addWebMediaRoutes(router, services);

  async function answer(raw: IncomingMessage, response: ServerResponse): Promise<SandboxReply | undefined> {
    if (isForeign(raw)) return adminFailure(403, 'FOREIGN_REQUEST', '请求不是来自本站页面');
    const file = raw.method === 'GET' && (await findPageFile(raw));
    if (file) return file;
    response.setHeader('cache-control', 'no-store');
    // An object of the storage can be a page, and must not run under the session's cookie.
    response.setHeader('content-security-policy', "script-src 'none'");
    // Browsers repeat some requests by themselves on a connection that they have used before, even paid ones.
    response.setHeader('connection', 'close');
    const request = await readRequest(raw, {});
    const route = router.find(request.method, request.path);
    return route ? route.handler(request, response) : forward(services, request, response);
  }

  const server = createServer({ requestTimeout: 0, maxHeaderSize: 64 * 1024 }, async (raw, response) => {
    try {
      await send(response, (await answer(raw, response)) ?? {});
    } catch {
      if (response.headersSent) response.destroy();
      else await send(response, adminFailure(502, 'UPSTREAM_FAILED', '服务没有响应'));
    }
  });
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(port, '127.0.0.1', resolve);
  });
  return {
    address: `http://localhost:${(server.address() as AddressInfo).port}/`,
    stop: () =>
      new Promise(resolve => {
        server.close(() => resolve());
        server.closeAllConnections();
      }),
  };
}
