import { createServer, get, type IncomingMessage, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, expect, test } from 'vitest';
import { createGatewayRoad } from './gatewayRoad';

const servers: { close(): void; closeAllConnections(): void }[] = [];
afterAll(() => {
  for (const server of servers) {
    server.closeAllConnections();
    server.close();
  }
});

async function serve(listener: RequestListener): Promise<string> {
  const server = createServer(listener);
  servers.push(server);
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

let finishText = () => {};
const seen: { headers?: object; body?: string } = {};
const gateway = await serve(async (request, response) => {
  if (request.url === '/moved') return void response.writeHead(302, { location: '/text' }).end();
  if (request.url === '/cut') return void response.write('half', () => response.destroy());
  seen.headers = request.headers;
  seen.body = '';
  for await (const piece of request) seen.body += piece;
  response.setHeader('access-control-allow-origin', 'https://other.example');
  response.setHeader('access-control-allow-credentials', 'true');
  response.write('first ');
  finishText = () => response.end('last');
});

const origin = 'http://tavrel.localhost';
const road = createGatewayRoad(origin, { domain: '', origins: [gateway] });
const host = await serve((request, response) => {
  if (!road.accept(request, response)) response.writeHead(404).end();
});
const byRoad = (address: string) => road.prefix.replace('http://r*.tavrel.localhost', host) + address;
const fetchByRoad = (address: string, init: RequestInit = {}, from = origin) =>
  fetch(byRoad(address), {
    ...init,
    headers: { Origin: from, ...init.headers },
  });

test('an answer arrives piece by piece, open to the page', async () => {
  const headers = { Authorization: 'Bearer k', Cookie: 'tavrel=secret', Referer: origin };
  const answer = await fetchByRoad(`${gateway}/text?a=1&b=2`, { method: 'POST', body: 'prompt', headers });
  const reader = answer.body?.pipeThrough(new TextDecoderStream()).getReader();
  expect(await reader?.read()).toMatchObject({ value: 'first ' });
  finishText();
  expect(await reader?.read()).toMatchObject({ value: 'last' });
  expect(answer.headers.get('access-control-allow-origin')).toBe('*');
  expect(answer.headers.has('access-control-allow-credentials')).toBe(false);
  expect(seen).toMatchObject({ body: 'prompt', headers: { authorization: 'Bearer k' } });
  for (const own of ['cookie', 'origin', 'referer']) expect(seen.headers).not.toHaveProperty(own);
});

test('a redirect stays on the road, and a lost connection fails the request', async () => {
  const moved = await fetchByRoad(`${gateway}/moved`, { redirect: 'manual' });
  expect(moved.headers.get('location')).toMatch(new RegExp(`^/~gateway/.*\\?${gateway}/text$`));
  // Node's `fetch` takes any end of a connection that isn't kept for the end of the answer.
  const cut = await new Promise<IncomingMessage>(resolve =>
    get(byRoad(`${gateway}/cut`), { headers: { origin } }, resolve),
  );
  await expect(cut.toArray()).rejects.toThrow();
});

test('the road leads nowhere else, and other pages don’t find it', async () => {
  expect((await fetchByRoad(host)).status).toBe(403);
  expect((await fetchByRoad(`${gateway}@evil.example/`)).status).toBe(403);
  expect((await fetchByRoad(`${gateway}/text`, {}, 'http://evil.example')).status).toBe(404);
});
