import http, { type IncomingHttpHeaders, type IncomingMessage, type ServerResponse } from 'node:http';
import https from 'node:https';
import { pipeline } from 'node:stream/promises';
import { type GatewayPlaces, gatewayRoadPath, isGatewayAddress } from '@/common/bridge/roads';
import { createLog } from '@/common/log';
import { redactUrl } from '@/common/redact';

const log = createLog('shell');

/** What belongs to the page's connection with the host, or would tell the gateway about the host's own address. */
const ownHeaders =
  /^(host|connection|keep-alive|transfer-encoding|upgrade|te|trailer|origin|referer|cookie|sec-.*)$/;
const ownAnswerHeaders =
  /^(connection|keep-alive|transfer-encoding|set-cookie|content-security-policy|access-control-allow-(origin|credentials))$/;

const without = (headers: IncomingHttpHeaders, own: RegExp): IncomingHttpHeaders =>
  Object.fromEntries(Object.entries(headers).filter(([name]) => !own.test(name)));

/** The answer's head, as soon as it is there. Minutes may pass before: the page ends what it no longer waits for. */
function send(page: IncomingMessage, address: string, signal: AbortSignal): Promise<IncomingMessage> {
  return new Promise((resolve, reject) => {
    const { request } = address.startsWith('https:') ? https : http;
    const options = { method: page.method, headers: without(page.headers, ownHeaders), signal };
    const gateway = request(address, options, resolve);
    gateway.on('error', reject);
    pipeline(page, gateway).catch(reject);
  });
}

/**
 * Sends a page's request on to the gateway and its answer back piece by piece, so that text shows while it is written.
 * Only addresses of the gateway take this road.
 */
export function createGatewayRoad(gateway: GatewayPlaces) {
  return async function passToGateway(page: IncomingMessage, response: ServerResponse, address: string) {
    if (!isGatewayAddress(address, gateway)) {
      response.writeHead(403, { 'Content-Type': 'text/plain' });
      return void response.end('Not an address of the gateway');
    }
    const abort = new AbortController();
    response.on('close', () => abort.abort());
    try {
      const answer = await send(page, address, abort.signal);
      const headers = without(answer.headers, ownAnswerHeaders);
      if (headers.location) {
        const target = new URL(headers.location, address).href;
        headers.location = isGatewayAddress(target, gateway) ? gatewayRoadPath + target : target;
      }
      response.writeHead(answer.statusCode ?? 502, { ...headers, 'access-control-allow-origin': '*' });
      response.flushHeaders();
      await pipeline(answer, response);
    } catch (error) {
      if (!abort.signal.aborted) log.warn(`${page.method} ${redactUrl(address)}:`, error);
      // The page's request fails as it would without the host between.
      response.destroy();
    }
  };
}
