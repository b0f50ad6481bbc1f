/*
 * Tests the agent's road over real loopback connections, with a small runtime behind it and a
 * studio server in front. A request goes from `get` through the studio server and the road to the
 * runtime, which keeps the headers of its latest request in `last` for the tests to check. The
 * order of the tests matters: the first one needs a road that leads nowhere, then points it at the
 * runtime, and the next two rely on that.
 */
import { createServer, request as httpRequest, type IncomingMessage, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, expect, test } from 'vitest';
import { WebSocket, WebSocketServer } from 'ws';
import { createAgentRoad } from './agentRoad';

const servers: Server[] = [];
afterAll(() => {
  for (const server of servers) {
    // The `/events` answer never ends, so `close` alone would wait for it.
    server.closeAllConnections();
    server.close();
  }
});

async function listen(server: Server): Promise<number> {
  servers.push(server);
  // Port 0 has the system pick a free one, which is read back from `address()`.
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
  return (server.address() as AddressInfo).port;
}

let last: IncomingMessage['headers'] = {};
const runtime = createServer((request, response) => {
  last = request.headers;
  const { url = '' } = request;
  // Plays the log-in: the token is exchanged for the `qel` cookie, and any other request without
  // that cookie gets 401.
  if (url.startsWith('/?token=t')) {
    response.writeHead(302, { 'set-cookie': 'qel=secret; HttpOnly', location: '/' }).end();
  } else if (request.headers.cookie?.includes('qel=secret') !== true) {
    response.writeHead(401).end();
  } else if (url === '/') {
    // Both headers forbid framing, so the frame stays empty unless the road drops the first and
    // rewrites the second.
    const framing = {
      'x-frame-options': 'DENY',
      'content-security-policy': "frame-ancestors 'none'; img-src *",
    };
    response.writeHead(200, { 'content-type': 'text/html', ...framing }).end('<!doctype html><p>你好');
  } else if (url === '/moved') {
    // `runtimePort` is declared further down, which works because this line runs only once a
    // request arrives.
    response.writeHead(302, { location: `http://127.0.0.1:${runtimePort}/there` }).end();
  } else {
    // The answer is left open on purpose: a road that waited for the whole body would never
    // deliver `first `.
    response.writeHead(200, { 'content-type': 'text/event-stream', 'set-cookie': ['qel=other', 'mine=1'] });
    response.write('first ');
  }
});
const sockets = new WebSocketServer({ server: runtime });
sockets.on('connection', (socket, { headers }) => {
  // Sends back the handshake's headers with the text, so the client can see what reached the
  // runtime.
  socket.on('message', text => socket.send(`${headers.origin} ${headers.cookie} ${text}`));
});
const runtimePort = await listen(runtime);
const own = `http://127.0.0.1:${runtimePort}`;

const road = createAgentRoad({ studioOrigin: 'http://tavrel.localhost', key: 'k', script: 'begin()' });
const name = 'agent-k.tavrel.localhost';
const studio = createServer((request, response) => {
  if (!road.accept(request, response)) response.writeHead(404).end();
});
studio.on('upgrade', (request, socket, head) => road.acceptSocket(request, socket, head) || socket.destroy());
const port = await listen(studio);

const inFrame = { 'sec-fetch-site': 'same-site', 'sec-fetch-dest': 'iframe' };
const bySelf = { 'sec-fetch-site': 'same-origin' };

function get(path: string, headers: Record<string, string>, host = name): Promise<IncomingMessage> {
  return new Promise((resolve, reject) => {
    const options = { host: '127.0.0.1', port, path, headers: { host, ...headers } };
    httpRequest(options, resolve).on('error', reject).end();
  });
}
const textOf = async (answer: IncomingMessage) => Buffer.concat(await answer.toArray()).toString();

test('without a runtime there is nothing to see', async () => {
  expect((await get('/', inFrame)).resume().statusCode).toBe(503);
  // From here on the road has a runtime. Until then `accept` answered 503.
  road.leadTo(() => `${own}/?token=t`);
});

test('the page comes logged in, with the studio’s script first, for the studio’s frame and a process of its own', async () => {
  // The forged cookie has the name of the log-in's own, so the road must drop it and keep
  // `mine=1`, giving `qel=secret; mine=1`.
  const answer = await get('/', { ...inFrame, cookie: 'qel=forged; mine=1' });
  expect(await textOf(answer)).toBe('<!doctype html><script src="/~tavrel.js"></script><p>你好');
  expect(answer.headers).toMatchObject({ 'origin-agent-cluster': '?1', 'referrer-policy': 'no-referrer' });
  expect(answer.headers).not.toHaveProperty('x-frame-options');
  const policy = answer.headers['content-security-policy'];
  expect(policy).toContain("frame-ancestors 'self' http://tavrel.localhost");
  expect(policy).toContain('img-src *');
  expect(policy).not.toContain("'none'");
  // Must be checked before `/moved` is requested, since that overwrites `last`. The script in
  // between doesn't, as the road answers it itself.
  expect(last).toMatchObject({ host: `127.0.0.1:${runtimePort}`, cookie: 'qel=secret; mine=1' });
  expect(await textOf(await get('/~tavrel.js', bySelf))).toBe('begin()');
  expect((await get('/moved', bySelf)).resume().headers.location).toBe(`http://${name}/there`);
});

test('streams arrive piece by piece, sockets pass, and the log-in stays with the host', async () => {
  const stream = await get('/events', { ...bySelf, origin: `http://${name}` });
  // Takes a single piece, because reading to the end would hang.
  const [first] = await stream.take(1).toArray();
  expect(String(first)).toBe('first ');
  expect(last.origin).toBe(own);
  // `qel=other` would replace the log-in in the browser, so only the page's own cookie may come
  // through.
  expect(stream.headers['set-cookie']).toEqual(['mine=1']);

  const socket = new WebSocket(`ws://127.0.0.1:${port}/`, {
    origin: `http://${name}`,
    headers: { host: name },
  });
  // `send` throws while the socket is still connecting.
  await new Promise(resolve => socket.on('open', resolve));
  socket.send('hello');
  const [text] = await new Promise<unknown[]>(resolve => socket.on('message', (...args) => resolve(args)));
  expect(String(text)).toBe(`${own} qel=secret hello`);
  socket.terminate();
});

// The first four carry the right name and are refused by the road. The last has another name, so
// `accept` returns false and the studio server answers 404. In the fourth, the foreign Origin
// header outweighs `same-origin`.
test.each<[string, Record<string, string>, string, number]>([
  ['another site', { 'sec-fetch-site': 'cross-site', 'sec-fetch-dest': 'iframe' }, name, 403],
  ['a page of the studio that reads instead of showing', { 'sec-fetch-site': 'same-site' }, name, 403],
  ['an address that the user typed', { 'sec-fetch-site': 'none' }, name, 403],
  ['another origin', { ...bySelf, origin: 'http://tavrel.localhost' }, name, 403],
  ['a guessed name', bySelf, 'agent-x.tavrel.localhost', 404],
])('%s gets nothing', async (_, headers, host, status) => {
  expect((await get('/', headers, host)).resume().statusCode).toBe(status);
});
