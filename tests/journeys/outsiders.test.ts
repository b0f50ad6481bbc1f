import { request as httpRequest } from 'node:http';
import { expect, test } from 'vitest';
import { WebSocket } from 'ws';
import { encodeMessage, type HostMessage } from '@/common/bridge/wire';
import { newPicture } from './mediaFiles';
import { openStudio } from './studio';

const studio = await openStudio();

const { origin, host, port } = new URL(studio.page.url());
const key = new URL(await studio.host.address()).searchParams.get('key');
const secret = `Basic ${btoa(`tavrel:${key}`)}`;
const ownHeaders = { Host: host, Authorization: secret };

/** A request as any program on this machine can make it: the path and the headers are sent as they are written. */
function get(path: string, headers: Record<string, string>): Promise<number> {
  return new Promise((resolve, reject) => {
    const options = { host: '127.0.0.1', port, path, headers, setHost: false };
    httpRequest(options, response => resolve(response.resume().statusCode ?? 0))
      .on('error', reject)
      .end();
  });
}

const asset = `/~asset?${(await newPicture(studio, 'a')).path}`;

test.each<[string, string, Record<string, string>, number]>([
  ['the window’s own request', '/', ownHeaders, 200],
  ['a file of this machine, asked by the window', asset, ownHeaders, 200],
  ['no secret', asset, { Host: host }, 403],
  ['a wrong secret', asset, { Host: host, Authorization: secret.replace(/.$/, '!') }, 403],
  ['another name for this machine', asset, { ...ownHeaders, Host: `127.0.0.1:${port}` }, 403],
  ['another web site', asset, { ...ownHeaders, Origin: 'http://evil.example' }, 403],
  ['another port of the same name', asset, { ...ownHeaders, 'Sec-Fetch-Site': 'same-site' }, 403],
  ['the agent’s page', asset, { ...ownHeaders, Origin: `http://agent-1.${host}` }, 403],
  [
    'a page whose cookie another has doubled',
    '/',
    { Host: host, Cookie: `tavrel=guess; tavrel=${key}` },
    200,
  ],
  ['a wrong cookie', asset, { Host: host, Cookie: 'tavrel=guess' }, 403],
  ['the door, without the login', '/~enter', { Host: host }, 401],
  ['a wrong key in the address', '/?key=guess', { Host: host }, 403],
  ['a picture whose address calls the host', '/~ask?app:quit', ownHeaders, 404],
  ['a path that climbs', '/../../package.json', ownHeaders, 404],
  ['a path that climbs in disguise', '/%2e%2e/%2e%2e%2fpackage.json', ownHeaders, 404],
])('%s', async (_, path, headers, status) => {
  expect(await get(path, headers)).toBe(status);
});

function connect(
  headers: Record<string, string> = { Authorization: secret },
  from = origin,
): Promise<WebSocket> {
  return new Promise((resolve, reject) => {
    const address = `ws://127.0.0.1:${port}/~bridge`;
    const socket = new WebSocket(address, { origin: from, headers: { Host: host, ...headers } });
    socket.on('open', () => resolve(socket));
    socket.on('error', reject);
  });
}

async function call(socket: WebSocket, message: unknown): Promise<HostMessage> {
  const answer = new Promise<Buffer>(resolve => socket.once('message', resolve));
  for (const frame of encodeMessage(message as never)) socket.send(frame);
  return JSON.parse(String(await answer));
}

test('the bridge opens for the studio’s own pages only', async () => {
  await expect(connect({})).rejects.toThrow('403');
  await expect(connect(undefined, 'http://evil.example')).rejects.toThrow('403');
});

test('a call that makes no sense is refused, and the host goes on serving', async () => {
  const socket = await connect();
  const refusal = async (channel: string, ...args: unknown[]) =>
    (await call(socket, { call: 1, channel, args })) as { error?: string };
  expect(await refusal('no-such-channel')).toMatchObject({
    error: expect.stringContaining('no-such-channel'),
  });
  expect(await refusal('credentials:save', { name: 1 }, [])).toHaveProperty('error');
  // Whole videos travel: more than the 100 MiB that such sockets usually take.
  expect(await refusal('no-such-channel', new Uint8Array(101 * 1024 * 1024))).toHaveProperty('error');

  for (const nonsense of ['{', '[]', 'null', '{"channel":1}', new Uint8Array([9, 9, 9, 9, 9])]) {
    socket.send(nonsense);
  }
  expect(await refusal('still-there')).toHaveProperty('error');

  // A frame that says it holds a terabyte ends its own socket.
  const closed = new Promise(resolve => socket.on('close', resolve));
  const { _socket: raw } = socket as unknown as { _socket: { write(bytes: Buffer): void } };
  raw.write(Buffer.from([0x82, 0xff, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0]));
  expect(await closed).toBe(1009);
  expect(await get('/', ownHeaders)).toBe(200);
});
