import { wait } from '@/common/async';
import { extensionOf, mimeTypeForExtension } from '@/common/mediaTypes';
import type { SandboxContext } from '../context';
import { makeClip } from '../media/clip';
import { makePicture } from '../media/picture';
import { serveBytes, serveRange } from '../media/shelf';
import { makeSpeech } from '../media/speech';
import { json, type RouteHandler } from '../router';

const picture = { width: 640, height: 360, prompt: '下载练习', references: 0 };

const samples: Record<string, () => Promise<Buffer>> = {
  'sample.png': () => makePicture(picture),
  'sample.mp4': () => makeClip({ ...picture, seconds: 2, sound: true }),
  'sample.mp3': () => makeSpeech('下载练习'),
};

/** Sends the first half of what it has promised. */
async function* half(bytes: Buffer) {
  yield bytes.subarray(0, bytes.length / 2);
  await wait(20);
}

async function* cutOff(bytes: Buffer) {
  yield* half(bytes);
  throw new Error('the connection breaks');
}

async function* slowly(bytes: Buffer) {
  const piece = Math.ceil(bytes.length / 10);
  for (let start = 0; start < bytes.length; start += piece) {
    await wait(100);
    yield bytes.subarray(start, start + piece);
  }
}

/** The bytes of a large file that nobody has to keep: each tells its place. */
async function* largeFile(start: number, end: number, bytesPerSecond: number) {
  const piece = Math.max(1024, Math.round(bytesPerSecond / 20));
  for (let at = start; at < end; at += piece) {
    await wait(50);
    yield Uint8Array.from({ length: Math.min(piece, end - at) }, (_, place) => ((at + place) * 31) % 251);
  }
}

/** Media to download, at addresses that behave as those of storage services do, well or badly. */
export function addMediaRoutes({ router }: SandboxContext): void {
  const made = new Map<string, Promise<Buffer>>();

  function bytesOf(name: string): Promise<Buffer> | undefined {
    if (!made.has(name) && samples[name]) made.set(name, samples[name]());
    return made.get(name);
  }

  function serve(way: string, body?: (bytes: Buffer) => AsyncIterable<Buffer>) {
    const answer: RouteHandler = async request => {
      const { name = '' } = request.params;
      const bytes = await bytesOf(name);
      const type = mimeTypeForExtension(extensionOf(name)) ?? '';
      if (!bytes) return { status: 404 };
      // A signed address is its own credential, and a second one is an error to the storage that it leads to.
      if (request.headers.authorization) return json({ code: 'InvalidArgument' }, 400);
      if (!body) return serveBytes(request, bytes, type);
      const headers = { 'content-type': type, 'content-length': String(bytes.length), connection: 'close' };
      return { headers, body: body(bytes) };
    };
    router.on(`GET /downloads/${way}/:name`, answer);
  }

  serve('plain');
  serve('slow', slowly);
  serve('truncated', half);
  serve('cut-off', cutOff);
  // `?bytes=30000000&seconds=10`: large enough to be interrupted, slow enough to be watched.
  router.on('GET /downloads/large/:name', request => {
    const size = Math.min(Number(request.query.get('bytes')) || 30_000_000, 2 ** 32);
    const seconds = Number(request.query.get('seconds')) || 10;
    const type = mimeTypeForExtension(extensionOf(request.params.name ?? '')) ?? 'application/octet-stream';
    return serveRange(request, size, type, (start, end) => largeFile(start, end, size / seconds));
  });

  // Answers a web page, as a storage service does for an expired link, or a network that wants a login first.
  router.on('GET /downloads/web-page/:name', ({ params }) => ({
    headers: { 'content-type': mimeTypeForExtension(extensionOf(params.name ?? '')) ?? '' },
    body: '<!DOCTYPE html><title>链接已过期</title>',
  }));
  router.on('GET /downloads/refused/:name', () => json({ code: 'AccessDenied' }, 403));

  // `?times=3` passes on three times before it arrives.
  router.on('GET /downloads/redirected/:name', ({ params, query }) => {
    const left = Number(query.get('times') ?? 1) - 1;
    const next = left > 0 ? `?times=${left}` : `../plain/${params.name}`;
    return { status: 302, headers: { location: next } };
  });
  // The same port under another name is another origin.
  router.on('GET /downloads/elsewhere/:name', ({ params, origin }) => {
    const elsewhere = new URL(`/downloads/plain/${params.name}`, origin);
    elsewhere.hostname = elsewhere.hostname === 'localhost' ? '127.0.0.1' : 'localhost';
    return { status: 307, headers: { location: elsewhere.href } };
  });
}
