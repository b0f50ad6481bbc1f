import { createServer, type IncomingHttpHeaders, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';

export interface ReceivedRequest {
  method: string;
  /** With its query, as it was sent. */
  path: string;
  headers: IncomingHttpHeaders;
  body: string;
}

type Answer =
  | { status?: number; headers?: Record<string, string | string[] | undefined>; body?: unknown }
  | ((response: ServerResponse) => void);

/**
 * A service on a loopback port that answers as the test says and remembers what it was asked. A body that isn't text is
 * sent as JSON.
 */
export async function startService(answer: (request: ReceivedRequest, index: number) => Answer | undefined) {
  const requests: ReceivedRequest[] = [];
  const server = createServer(async (raw, response) => {
    const chunks: Buffer[] = [];
    for await (const chunk of raw) chunks.push(chunk as Buffer);
    const request = {
      method: raw.method ?? '',
      path: raw.url ?? '',
      headers: raw.headers,
      body: Buffer.concat(chunks).toString('utf8'),
    };
    const given = answer(request, requests.push(request) - 1) ?? {};
    if (typeof given === 'function') return given(response);
    const { status = 200, headers, body = '' } = given;
    response.writeHead(status, headers).end(typeof body === 'string' ? body : JSON.stringify(body));
  });
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  return {
    address: `http://127.0.0.1:${port}`,
    requests,
    async [Symbol.asyncDispose]() {
      server.closeAllConnections();
      await new Promise(resolve => server.close(resolve));
    },
  };
}
