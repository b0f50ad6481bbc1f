import { createHash } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';

/** A request as a route sees it. */
export interface SandboxRequest {
  method: string;
  path: string;
  /** The values in place of `:name` in the route's path. */
  params: Record<string, string>;
  query: URLSearchParams;
  headers: IncomingMessage['headers'];
  body: Buffer;
  /** The address under which the caller reached the sandbox. */
  origin: string;
  json<Body = Record<string, unknown>>(): Body;
  text(): string;
  /** Fields and files of a multipart body. */
  form(): Promise<FormData>;
  /** The bearer key, or none. */
  bearer: string | undefined;
  raw: IncomingMessage;
}

/** A file of a form, read. */
export class SentFile {
  constructor(
    readonly name: string,
    readonly type: string,
    readonly bytes: Uint8Array,
  ) {}

  /** In lists of requests, the file's size stands in place of its bytes. */
  toJSON() {
    return { type: this.type, size: this.bytes.length };
  }
}

export interface SandboxReply {
  status?: number;
  headers?: Record<string, string | string[]>;
  body?: string | Uint8Array | AsyncIterable<string | Uint8Array>;
}

export type RouteHandler = (
  request: SandboxRequest,
  response: ServerResponse,
) => SandboxReply | undefined | Promise<SandboxReply | undefined>;

export function json(value: unknown, status = 200, headers: SandboxReply['headers'] = {}): SandboxReply {
  return { status, headers: { 'content-type': 'application/json', ...headers }, body: JSON.stringify(value) };
}

export async function send(response: ServerResponse, reply: SandboxReply) {
  response.writeHead(reply.status ?? 200, reply.headers);
  const { body = '' } = reply;
  if (typeof body === 'string' || body instanceof Uint8Array) return void response.end(body);
  for await (const piece of body) {
    if (response.destroyed) return;
    response.write(piece);
  }
  response.end();
}

interface Route {
  method: string;
  pattern: RegExp;
  names: string[];
  handler: RouteHandler;
}

/** A table of routes: "POST /v1/videos/:id". The first that fits answers. */
export function createRouter() {
  const routes: Route[] = [];
  return {
    on(route: string, handler: RouteHandler): void {
      const [method = '', path = ''] = route.split(' ');
      const names: string[] = [];
      const pattern = path.replace(/[.+?^${}()|[\]\\]/g, '\\$&').replace(/:(\w+)|\*/g, (_, name?: string) => {
        names.push(name ?? 'rest');
        return name ? '([^/]+)' : '(.*)';
      });
      routes.push({ method, pattern: new RegExp(`^${pattern}$`), names, handler });
    },
    find(method: string, path: string) {
      for (const route of routes) {
        const match = route.method === method && route.pattern.exec(path);
        if (!match) continue;
        const params = Object.fromEntries(
          route.names.map((name, index) => [name, decodeURIComponent(match[index + 1] ?? '')]),
        );
        return { handler: route.handler, params };
      }
      return undefined;
    },
  };
}

export type Router = ReturnType<typeof createRouter>;

export async function readRequest(
  raw: IncomingMessage,
  params: Record<string, string>,
): Promise<SandboxRequest> {
  const chunks: Buffer[] = [];
  for await (const chunk of raw) chunks.push(chunk as Buffer);
  const body = Buffer.concat(chunks);
  const origin = `http://${raw.headers.host ?? 'localhost'}`;
  const url = new URL(raw.url ?? '/', origin);
  return {
    method: raw.method ?? 'GET',
    path: url.pathname,
    params,
    query: url.searchParams,
    headers: raw.headers,
    body,
    origin,
    bearer: /^Bearer\s+(.+)$/i.exec(raw.headers.authorization ?? '')?.[1],
    json: <Body>() => JSON.parse(body.toString('utf8') || '{}') as Body,
    text: () => body.toString('utf8'),
    form: () =>
      new Response(body, { headers: { 'content-type': raw.headers['content-type'] ?? '' } }).formData(),
    raw,
  };
}

/** A stable id from what was asked, so that the same wish can be recognised when it comes twice. */
export function fingerprint(...parts: unknown[]): string {
  return createHash('sha256').update(JSON.stringify(parts)).digest('hex').slice(0, 24);
}
