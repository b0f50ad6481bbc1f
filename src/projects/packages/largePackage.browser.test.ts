import { node } from '@tests/builders/canvas';
import { enterDesktop } from '@tests/builders/desktopBridge';
import { afterEach, expect, test } from 'vitest';
import { cdp } from 'vitest/browser';
import type { FilePiece, MediaBytes } from '@/common/bridge/assetStoreApi';
import { createProjectPackages } from './projectPackages';

const megabyte = 1024 * 1024;
/** More than an upload may have: what the canvas takes, a package brings back. */
const filmSize = 1152 * megabyte;
const nativeFetch = globalThis.fetch;

afterEach(() => {
  globalThis.fetch = nativeFetch;
  globalThis.DesktopBridge = undefined;
});

/** What the page holds on to. */
async function memoryInUse(): Promise<number> {
  const session = cdp() as unknown as { send(method: string): Promise<Record<string, number>> };
  await session.send('HeapProfiler.collectGarbage');
  const { usedSize = 0, backingStorageSize = 0 } = await session.send('Runtime.getHeapUsage');
  return usedSize + backingStorageSize;
}

/** A film of nothing but zeros, which is made as it is read. `look` runs now and then. */
function streamFilm(look: () => Promise<void>): ReadableStream<Uint8Array> {
  let left = filmSize;
  return new ReadableStream({
    async pull(controller) {
      if (left % (128 * megabyte) === 0) await look();
      controller.enqueue(new Uint8Array(megabyte));
      left -= megabyte;
      if (left === 0) controller.close();
    },
  });
}

/** Gathers a package in a file of the browser, which keeps equal pieces of the films, all of them zeros, only once. */
function createPackageFile() {
  const zeros = new Map<number, Blob>();
  const pieces: Blob[] = [];
  const writable = new WritableStream<Uint8Array>({
    write(chunk) {
      const blob = zeros.get(chunk.length) ?? new Blob([chunk as Uint8Array<ArrayBuffer>]);
      if (chunk.length > 10_000) zeros.set(chunk.length, blob);
      pieces.push(blob);
    },
  });
  return { writable, file: () => new Blob(pieces) };
}

test('two gigabytes of films pass through a package without filling the memory', async () => {
  const sizes = new Map<string, number>();
  const before = await memoryInUse();
  let peak = 0;
  const look = async () => {
    peak = Math.max(peak, await memoryInUse());
  };
  async function take(file: string, bytes: MediaBytes, piece: FilePiece = { offset: 0 }) {
    sizes.set(file, piece.offset + bytes.byteLength);
    if (piece.offset % (128 * megabyte) === 0) await look();
    return { success: true as const, path: file };
  }
  enterDesktop({
    getStorageConfig: async () => ({ success: true, rootPath: '/root' }),
    statAssetFile: async () => ({ success: true, size: filmSize }),
    hashFile: async address => ({ success: true, hash: (address.includes('1') ? 'a' : 'b').repeat(64) }),
    saveAssetFile: ({ hash, buffer, piece }) => take(hash, buffer, piece),
  });
  globalThis.fetch = async input =>
    String(input).startsWith('asset:') ? new Response(streamFilm(look)) : nativeFetch(input);

  const packages = createProjectPackages({
    assets: { createOrGetAsset: async (_, hash) => ({ assetId: hash, isNew: true }) },
    loadProject: async () => ({
      nodes: [node('a', { video: 'asset:///1.mp4' }), node('b', { video: 'asset:///2.mp4' })],
      connections: [],
      projectName: '长片',
      version: '2.0',
      timestamp: 1,
    }),
  });
  const { writable, file } = createPackageFile();
  await packages.writeProjectPackage('p', writable);
  expect(file().size).toBeGreaterThan(2 * filmSize);
  await packages.importProjectPackage(file());
  expect([sizes.get('a'.repeat(64)), sizes.get('b'.repeat(64))]).toEqual([filmSize, filmSize]);
  expect(peak - before).toBeLessThan(50 * megabyte);
}, 600_000);
