import { randomBytes, timingSafeEqual } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';

/** The name under which pages reach the host. It is part of their origin, and so of where their databases lie. */
export const studioHost = 'tavrel.localhost';

export const cookieName = 'tavrel';

const keyPath = '/?key=';
const loginPath = '/~enter';
const loginName = 'tavrel';

/**
 * Who may talk to the host. Any program and any web site on this machine can reach a loopback port, so every request
 * must name the studio's own origin and carry the secret of this start.
 *
 * Browsers send a cookie to every port of its host name. Only the studio's own window gets one, since no other port
 * exists for it. Any other browser holds the secret as an HTTP login, which it sends to this very origin only.
 */
export interface Access {
  readonly origin: string;
  readonly secret: string;
  /** Lets a browser in that the user opens. */
  readonly address: string;
  /** From a page of another origin, the same name on another port included, or a name that only resolves to this machine. */
  isForeign(request: IncomingMessage): boolean;
  /** Why the request is refused, or nothing when it may pass. */
  refusal(request: IncomingMessage): string | undefined;
  /** Takes the requests by which that address lets it in; false for any other. */
  admit(request: IncomingMessage, response: ServerResponse): boolean;
}

function isSame(given: string | undefined, secret: string): boolean {
  const bytes = Buffer.from(given ?? '');
  return bytes.length === secret.length && timingSafeEqual(bytes, Buffer.from(secret));
}

/** Looks at all cookies of that name: another page under the studio's name can add some. */
function hasCookie(request: IncomingMessage, secret: string): boolean {
  const pairs = request.headers.cookie?.split('; ') ?? [];
  return pairs.some(pair => isSame(pair, `${cookieName}=${secret}`));
}

/** `host` is the Host header of the studio's own pages: the name, and the port unless it is 80. */
export function createAccess(host: string, secret = randomBytes(32).toString('hex')): Access {
  const origin = `http://${host}`;
  const login = `Basic ${btoa(`${loginName}:${secret}`)}`;

  function isForeign({ headers }: IncomingMessage): boolean {
    if (headers.host !== host) return true;
    if (headers.origin !== undefined && headers.origin !== origin) return true;
    return !['same-origin', 'none', undefined].includes(headers['sec-fetch-site'] as string | undefined);
  }

  return {
    origin,
    secret,
    address: origin + keyPath + secret,
    isForeign,
    refusal(request) {
      if (isForeign(request)) return 'Only the studio’s own pages are answered here.';
      if (!hasCookie(request, secret) && !isSame(request.headers.authorization, login))
        return '这个地址已失效。请打开 Tavrel 最近一次启动时给出的地址。';
      return undefined;
    },
    admit({ url = '', headers }, response) {
      if (headers.host !== host) return false;
      if (url.startsWith(keyPath) && isSame(url.slice(keyPath.length), secret)) {
        response.writeHead(303, { Location: `http://${loginName}:${secret}@${host}${loginPath}` });
      } else if (url !== loginPath) {
        return false;
      } else if (isSame(headers.authorization, login)) {
        response.writeHead(303, { Location: `${origin}/` });
      } else {
        // The browser answers with the login in its address, and keeps it.
        response.writeHead(401, { 'WWW-Authenticate': 'Basic realm="Tavrel"' });
      }
      response.end();
      return true;
    },
  };
}
