import http, { type IncomingMessage, type OutgoingHttpHeaders, type ServerResponse } from 'node:http';
import type { Duplex } from 'node:stream';
import { text } from 'node:stream/consumers';
import { pipeline } from 'node:stream/promises';
import { createLog } from '@/common/log';
import { without } from './headers';
import { cookieNameOf, createRuntimeLogin } from './runtimeLogin';

const log = createLog('shell');

/** Headers about this connection, or the name under which the browser knows the page. The runtime gets its own. */
const ownHeaders =
  /^(host|connection|keep-alive|transfer-encoding|upgrade|te|trailer|origin|referer|cookie|accept-encoding|sec-fetch-.*)$/;
const ownAnswerHeaders =
  /^(connection|keep-alive|transfer-encoding|set-cookie|location|x-frame-options|content-security-policy)$/;

const scriptPath = '/~tavrel.js';

/** Before everything else of the page, but behind its type: without that first, browsers draw it as in the nineties. */
const withScript = (page: string) =>
  page.replace(/^\s*(<!doctype[^>]*>)?/i, `$1<script src="${scriptPath}"></script>`);

const refuse = (socket: Duplex, status = 502) =>
  socket.end(
    `HTTP/1.1 ${status} ${http.STATUS_CODES[status]}\r\nConnection: close\r\nContent-Length: 0\r\n\r\n`,
  );

function join(from: Duplex, to: Duplex) {
  from.pipe(to);
  from.on('error', () => to.destroy());
  from.on('close', () => to.destroy());
}

export interface AgentRoad {
  /** Where the studio's window finds the agent's page. */
  readonly origin: string;
  /** Tells how the runtime is reached: the address that its log-in has, while it serves. */
  leadTo(runtimeAddress: () => string | undefined): void;
  /** Takes every request to the agent's name, answered or refused. */
  accept(request: IncomingMessage, response: ServerResponse): boolean;
  acceptSocket(request: IncomingMessage, socket: Duplex, head: Buffer): boolean;
}

/**
 * Leads the studio's frame to the agent's page. It has a name of its own, and with that an origin, a storage and a
 * process: whatever runs in it reaches no file, no key and no other page. The name holds a key, so that no other site
 * can ask for it.
 */
export function createAgentRoad({
  studioOrigin,
  key,
  script,
}: {
  studioOrigin: string;
  key: string;
  /** Runs in the agent's page before its own. */
  script: string;
}): AgentRoad {
  const host = `agent-${key}.${new URL(studioOrigin).host}`;
  const origin = `http://${host}`;
  const logIn = createRuntimeLogin();
  let runtimeAddress: () => string | undefined = () => undefined;

  /** By the page itself, or by the studio's frame. */
  function isAllowed({ headers }: IncomingMessage): boolean {
    if (headers.origin !== undefined) return headers.origin === origin;
    const site = headers['sec-fetch-site'];
    return site === 'same-origin' || (site === 'same-site' && headers['sec-fetch-dest'] === 'iframe');
  }

  async function requestOptions(page: IncomingMessage, address: string) {
    const target = new URL(address);
    const cookies = await logIn(address);
    const others = (page.headers.cookie ?? '')
      .split('; ')
      .filter(pair => pair && !cookies.has(cookieNameOf(pair)));
    const login = [...cookies].map(([name, value]) => `${name}=${value}`);
    const headers: OutgoingHttpHeaders = {
      ...without(page.headers, ownHeaders),
      host: target.host,
      cookie: [...login, ...others].join('; '),
      ...(page.headers.origin && { origin: target.origin }),
    };
    return { host: target.hostname, port: target.port, path: page.url, method: page.method, headers };
  }

  /** The answer's headers, as this name has to give them. */
  async function answerHeaders(answer: IncomingMessage, address: string): Promise<OutgoingHttpHeaders> {
    const { location, 'set-cookie': set = [], 'content-security-policy': policy = '' } = answer.headers;
    const login = await logIn(address);
    const runtime = new URL(address).origin;
    const ownPolicy = String(policy).replace(/\bframe-ancestors\b[^;,]*;?/gi, '');
    return {
      ...without(answer.headers, ownAnswerHeaders),
      ...(location && {
        location: location.startsWith(runtime) ? origin + location.slice(runtime.length) : location,
      }),
      'set-cookie': set.filter(cookie => !login.has(cookieNameOf(cookie))),
      'content-security-policy': [ownPolicy.trim(), `frame-ancestors 'self' ${studioOrigin}`]
        .filter(Boolean)
        .join(', '),
      // A process of its own: whatever keeps it busy doesn't hold up the studio.
      'origin-agent-cluster': '?1',
      'referrer-policy': 'no-referrer',
    };
  }

  async function pass(page: IncomingMessage, response: ServerResponse, address: string) {
    const abort = new AbortController();
    response.on('close', () => abort.abort());
    try {
      const options = await requestOptions(page, address);
      const answer = await new Promise<IncomingMessage>((resolve, reject) => {
        const runtime = http.request({ ...options, signal: abort.signal }, resolve);
        runtime.on('error', reject);
        pipeline(page, runtime).catch(reject);
      });
      const headers = await answerHeaders(answer, address);
      const isPage = answer.headers['content-type']?.startsWith('text/html') && page.method === 'GET';
      if (isPage && !answer.headers['content-encoding']) {
        const changed = withScript(await text(answer));
        response.writeHead(answer.statusCode ?? 502, {
          ...headers,
          'content-length': Buffer.byteLength(changed),
        });
        response.end(changed);
        return;
      }
      response.writeHead(answer.statusCode ?? 502, headers);
      response.flushHeaders();
      await pipeline(answer, response);
    } catch (error) {
      if (!abort.signal.aborted) log.warn('the agent’s page:', error);
      if (response.headersSent) response.destroy();
      else response.writeHead(502).end();
    }
  }

  async function passSocket(page: IncomingMessage, socket: Duplex, head: Buffer, address: string) {
    const { headers, ...options } = await requestOptions(page, address);
    const upgrade = { connection: 'Upgrade', upgrade: page.headers.upgrade };
    const runtime = http.request({ ...options, headers: { ...headers, ...upgrade } });
    runtime.on('upgrade', (answer, other, otherHead) => {
      const lines = Object.entries(answer.headers).map(([name, value]) => `${name}: ${value}`);
      socket.write(`HTTP/1.1 101 Switching Protocols\r\n${lines.join('\r\n')}\r\n\r\n`);
      socket.write(otherHead);
      other.write(head);
      join(socket, other);
      join(other, socket);
    });
    runtime.on('response', answer => {
      answer.resume();
      refuse(socket, answer.statusCode);
    });
    runtime.on('error', () => socket.destroy());
    runtime.end();
  }

  return {
    origin,
    leadTo(address) {
      runtimeAddress = address;
    },
    accept(request, response) {
      if (request.headers.host !== host) return false;
      const address = runtimeAddress();
      if (!isAllowed(request)) {
        response.writeHead(403).end();
      } else if (request.url === scriptPath) {
        response.writeHead(200, {
          'Content-Type': 'text/javascript; charset=utf-8',
          'Cache-Control': 'no-store',
          'Origin-Agent-Cluster': '?1',
        });
        response.end(script);
      } else if (address) {
        void pass(request, response, address);
      } else {
        response.writeHead(503, { 'Origin-Agent-Cluster': '?1' }).end();
      }
      return true;
    },
    acceptSocket(request, socket, head) {
      if (request.headers.host !== host) return false;
      const address = runtimeAddress();
      // A socket's request names its origin, and no site.
      if (!address || request.headers.origin !== origin) refuse(socket, 403);
      else passSocket(request, socket, head, address).catch(() => socket.destroy());
      return true;
    },
  };
}
