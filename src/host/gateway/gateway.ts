import { failedAt } from '@/common/errors';
import { type ExchangeAnswer, type ExchangeRequest, exchange } from '../http/exchange';

/** Names the product and its desktop edition on every call to a fixed path of the gateway. */
export const userAgent = 'Tavrel-Desktop/1.0';

/** What the gateway's account side wants to know of a client. */
export const clientHeaders = (): Record<string, string> => ({ 'X-Client-Type': 'desktop' });

/** The JSON of a successful answer; fails with a text that names the status and shows how the body begins. */
export function parseGatewayJson(statusCode: number | undefined, body: Uint8Array): unknown {
  const status = statusCode ?? 0;
  const text = Buffer.from(body).toString('utf8');
  const snippet = text.trim().slice(0, 200);
  if (status < 200 || status > 299) {
    throw new Error(`服务器返回 HTTP ${status}${snippet ? `：${snippet}` : '（空响应体）'}`);
  }
  if (!snippet) throw new Error(`服务器返回空响应（HTTP ${status}），请重试`);
  try {
    return JSON.parse(text);
  } catch (error) {
    throw failedAt(`解析响应失败 (HTTP ${status})，响应片段：${snippet}`, error);
  }
}

export interface GatewayJsonRequest {
  path: string;
  method: 'GET' | 'POST';
  cookieHeader?: string;
  body?: unknown;
  /** How often a failed attempt is repeated, at once. */
  retries?: number;
}

/** A request for `send`. It may have a time-out of its own. */
export type GatewaySend = Omit<ExchangeRequest, 'idleTimeout'> &
  Partial<Pick<ExchangeRequest, 'idleTimeout'>>;

export interface GatewayRequest {
  path: string;
  method: string;
  headers: Record<string, string>;
  body?: string;
}

export interface GatewayOptions {
  /** The gateway's address, read at each call. Only its scheme, host and port count. */
  address(): string;
  /** How long a connection may stay silent. */
  idleMs?: number;
}

/** The calls to fixed paths of the maker's gateway and account site. */
export interface Gateway {
  /** Where a path of the gateway lies. */
  addressOf(path: string): URL;
  /** How long a connection may stay silent, and the text with which it then fails. */
  idleTimeout: ExchangeRequest['idleTimeout'];
  /** Any status is an answer; fails when none arrives. */
  send(path: string, request: GatewaySend): Promise<ExchangeAnswer>;
  /** Fails on a status outside 200 to 299 and on anything but JSON too. */
  gatewayJsonRequest(request: GatewayJsonRequest): Promise<{ body: unknown; setCookie: string[] }>;
  /** `body`: null for an empty answer, the text where it is no JSON. */
  gatewayRequest(request: GatewayRequest): Promise<{ statusCode: number; body: unknown }>;
}

export function createGateway({ address, idleMs = 30_000 }: GatewayOptions): Gateway {
  const idleTimeout = { ms: idleMs, message: '请求超时，请检查网络后重试' };

  function addressOf(path: string): URL {
    // Put together as text: resolving a path of the form "//host" would leave the gateway.
    return new URL(`${new URL(address()).origin}${path}`);
  }

  const send: Gateway['send'] = (path, { headers, ...request }) =>
    exchange(addressOf(path), {
      idleTimeout,
      ...request,
      headers: { 'User-Agent': userAgent, ...headers },
    });

  async function attempt({ path, method, cookieHeader = '', body }: GatewayJsonRequest) {
    const answer = await send(path, {
      method,
      headers: {
        Accept: 'application/json',
        'Accept-Encoding': 'identity',
        ...clientHeaders(),
        ...(cookieHeader && { Cookie: cookieHeader }),
        ...(method === 'POST' && { 'Content-Type': 'application/json' }),
      },
      body: body === undefined ? undefined : JSON.stringify(body),
    });
    return { body: parseGatewayJson(answer.statusCode, answer.body), setCookie: answer.setCookie };
  }

  return {
    addressOf,
    idleTimeout,
    send,
    async gatewayJsonRequest(request) {
      for (let retriesLeft = request.retries ?? 0; ; retriesLeft--) {
        try {
          return await attempt(request);
        } catch (error) {
          if (retriesLeft <= 0) throw error;
        }
      }
    },
    async gatewayRequest({ path, method, headers, body }) {
      const answer = await send(path, { method, headers, body });
      const text = answer.body.toString('utf8');
      return { statusCode: answer.statusCode, body: text.trim() ? parseOrText(text) : null };
    },
  };
}

function parseOrText(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}
