import {
  request as httpRequest,
  type IncomingMessage,
  type OutgoingHttpHeaders,
  type ServerResponse,
} from 'node:http';
import type { SandboxReply, SandboxRequest } from '../router';
import { signingHeaders } from '../signature';
import { adminFailure, adminNow } from '../site/adminAccess';
import { gatewayKeyOf, noSession, type Services, type Session, sessionOf } from './sessions';

const marker = 'server-managed';
const adminPrefix = '/api/admin';

/** Paths that answer keys and tokens, which the page must not get. */
const closedPaths = /^\/(_sandbox|api\/token|api\/user\/token)/;
const ownHeaders =
  /^(host|connection|keep-alive|transfer-encoding|cookie|set-cookie|new-api-user|access-control-.*)$/;

const withoutOwn = (headers: IncomingMessage['headers']): OutgoingHttpHeaders =>
  Object.fromEntries(Object.entries(headers).filter(([name]) => !ownHeaders.test(name)));

/** An installation reports under its own name, also while nobody is logged in. */
function adminIdentity(services: Services, request: SandboxRequest, session: Session | undefined) {
  if (request.path.startsWith(`${adminPrefix}/api/telemetry/`)) return `install:${request.json().install_id}`;
  return session && gatewayKeyOf(services, session.user).key;
}

/**
 * Passes a request on to the sandbox as the session's user, with what the page must not hold: the site's cookie, the
 * admin back end's signature, and the gateway key in the marker's place. The answer comes back piece by piece.
 */
export async function forward(
  services: Services,
  request: SandboxRequest,
  response: ServerResponse,
): Promise<SandboxReply> {
  const { method, query, body } = request;
  const isAdmin = request.path.startsWith(`${adminPrefix}/api/`);
  const path = isAdmin ? request.path.slice(adminPrefix.length) : request.path;
  if (closedPaths.test(path)) return adminFailure(403, 'SERVER_MANAGED', '网页版由服务端管理令牌');

  const session = sessionOf(services, request);
  const headers = { ...withoutOwn(request.headers), ...session?.siteHeaders };
  const namedUser = request.headers['new-api-user'];
  if (request.bearer === marker && namedUser) {
    // Here the marker stands for the system token. The cookie takes its place, unless that belongs to another user by
    // now.
    delete headers.authorization;
    headers['new-api-user'] = namedUser;
  } else if (request.bearer === marker || query.get('key') === marker) {
    if (!session) return noSession(request);
    const { key } = gatewayKeyOf(services, session.user);
    if (request.bearer === marker) headers.authorization = `Bearer ${key}`;
    else query.set('key', key);
  }
  const identity = isAdmin && adminIdentity(services, request, session);
  if (identity)
    Object.assign(headers, signingHeaders({ method, path, body }, identity, adminNow(services.site)));

  const left = new AbortController();
  response.on('close', () => response.writableFinished || left.abort());
  const answer = await new Promise<IncomingMessage>((resolve, reject) => {
    const options = {
      method,
      headers,
      path: query.size ? `${path}?${query}` : path,
      agent: false,
      signal: left.signal,
    };
    httpRequest(services.address, options, resolve).on('error', reject).end(body);
  });
  if (answer.statusCode === 401 && !session && path.startsWith('/api/')) {
    answer.resume();
    return noSession(request);
  }
  return {
    status: answer.statusCode,
    headers: withoutOwn(answer.headers) as SandboxReply['headers'],
    body: answer,
  };
}
