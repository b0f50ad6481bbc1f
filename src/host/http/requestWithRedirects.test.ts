import { startService } from '@tests/builders/service';
import { expect, test } from 'vitest';
import { fetchBytes } from './fetchBytes';
import { requestWithRedirects } from './requestWithRedirects';

const headers = { Authorization: 'Bearer key', Cookie: 'session=1', Accept: 'image/*' };

test('credentials go to the origin that they were given for, and to no other', async () => {
  await using storage = await startService(() => ({ body: 'picture' }));
  await using gateway = await startService(({ path }) => ({
    status: 302,
    headers: { location: path === '/start' ? '/next' : `${storage.address}/signed` },
  }));

  const { address } = await requestWithRedirects(`${gateway.address}/start`, { headers });

  expect(address).toBe(`${storage.address}/signed`);
  expect(gateway.requests.map(request => request.headers.authorization)).toEqual([
    'Bearer key',
    'Bearer key',
  ]);
  const [received] = storage.requests;
  expect(received?.headers).toMatchObject({ accept: 'image/*' });
  expect(received?.headers.authorization ?? received?.headers.cookie).toBeUndefined();
});

test('a fetch for the page follows five redirects, and says why it gave up', async () => {
  await using service = await startService(({ path }) => {
    const left = Number(path.slice(1));
    if (path === '/unchanged') return { status: 304 };
    return left ? { status: 301, headers: { location: `/${left - 1}` } } : { body: 'there' };
  });
  const get = (path: string) => fetchBytes(service.address + path);

  expect(String((await get('/5')).buffer)).toBe('there');
  await expect(get('/6')).rejects.toThrow('Too many redirects');
  await expect(get('/unchanged')).rejects.toThrow('HTTP 304: Not Modified');
});

test('a silent service is left after the time limit', async () => {
  await using service = await startService(({ path }) => response => {
    if (path === '/half') response.writeHead(200, { 'content-length': '9' }).write('half');
  });
  const idleTimeout = { ms: 50, message: 'nothing came' };
  await expect(requestWithRedirects(service.address, { idleTimeout })).rejects.toThrow('nothing came');
  const { response } = await requestWithRedirects(`${service.address}/half`, { idleTimeout });
  await expect(response.toArray()).rejects.toThrow('nothing came');
});
