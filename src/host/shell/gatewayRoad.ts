import type { IncomingMessage, ServerResponse } from 'node:http';
import { pipeline } from 'node:stream/promises';
import { Agent, request as send } from 'undici';
import { gatewayRoadPath, isGatewayAddress } from '@/common/bridge/roads';
import { createLog } from '@/common/log';
import { redactUrl } from '@/common/redact';

const log = createLog('shell');

/** Answers may take minutes to begin, and pause for as long. The page ends what it no longer waits for. */
const dispatcher = new Agent({ headersTimeout: 0, bodyTimeout: 0 });

/** What belongs to the page's connection with the host, or tells the gateway about the host's own address. */
const ownHeaders =
  /^(host|connection|keep-alive|transfer-encoding|upgrade|te|trailer|origin|referer|cookie|sec-.*)$/;
const ownAnswerHeaders =
  /^(connection|keep-alive|transfer-encoding|set-cookie|content-security-policy|access-control-allow-(origin|credentials))$/;

/**
 * Sends a page's request on to the gateway and its answer back piece by piece, so that text shows while it is written.
 * Only addresses of the gateway take this road.
 */
export function createGatewayRoad(gateway: { domain: string; origins: readonly string[] }) {
  return async function passOn(request: IncomingMessage, response: ServerResponse, address: string) {
    if (!isGatewayAddress(address, gateway)) {
      response.writeHead(403, { 'Content-Type': 'text/plain' });
      return void response.end('Not an address of the gateway');
    }
    const abort = new AbortController();
    response.on('close', () => abort.abort());
    const hasBody = !['GET', 'HEAD'].includes(request.method ?? 'GET');
    try {
      const answer = await send(address, {
        dispatcher,
        method: request.method as 'GET',
        headers: withoutOwn(request.headers, ownHeaders),
        body: hasBody ? request : null,
        signal: abort.signal,
      });
      const headers = withoutOwn(answer.headers, ownAnswerHeaders);
      const { location } = headers;
      if (typeof location === 'string') {
        const target = new URL(location, address).href;
        headers.location = isGatewayAddress(target, gateway) ? gatewayRoadPath + target : target;
      }
      response.writeHead(answer.statusCode, { ...headers, 'Access-Control-Allow-Origin': '*' });
      response.flushHeaders();
      await pipeline(answer.body, response);
    } catch (error) {
      if (!abort.signal.aborted) log.warn(`${request.method} ${redactUrl(address)}:`, error);
      // The page's request fails as it would without the host between.
      response.destroy();
    }
  };
}

function withoutOwn(headers: IncomingMessage['headers'], own: RegExp) {
  return Object.fromEntries(
    Object.entries(headers).filter(([name, value]) => value !== undefined && !own.test(name)),
  ) as Record<string, string | string[]>;
}
