import { toPlatformFilePath } from '@/common/assetUrl';
import type { DesktopBridge } from '@/common/bridge/api';
import type { FilePiece } from '@/common/bridge/assetStoreApi';
import { projectFileChanged } from '@/common/bridge/projectFileApi';
import { sha256Hex } from '@/common/contentHash';
import { extensionOf, mimeTypeForExtension } from '@/common/mediaTypes';
import { enterDesktop } from './desktopBridge';

const root = '/root';

/**
 * Puts a page into the desktop edition of a machine whose disk is a map from path to bytes. It serves `asset:` addresses
 * to `fetch`, as the host does.
 */
export function enterDesktopWithDisk(members: DesktopBridge = {}) {
  const files = new Map<string, Uint8Array<ArrayBuffer>>();
  const disk = {
    files,
    /** Makes every write fail with this text, as a full or unplugged disk does. */
    failure: '',
    text: (path: string) => new TextDecoder().decode(files.get(path)),
    json: (path: string) => JSON.parse(disk.text(path)),
    put: (path: string, content: string | Uint8Array) => void files.set(path, toBytes(content)),
  };

  const toBytes = (content: unknown): Uint8Array<ArrayBuffer> =>
    typeof content === 'string'
      ? new TextEncoder().encode(content)
      : new Uint8Array(content as Uint8Array<ArrayBuffer>);
  const pathOf = (address: string) => toPlatformFilePath(address, 'linux');
  const found = <Payload extends object>(path: string, answer: (bytes: Uint8Array) => Payload) => {
    const bytes = files.get(path);
    return bytes
      ? { success: true as const, ...answer(bytes) }
      : { success: false as const, error: 'File not found' };
  };

  const versionOf = async (path: string) => sha256Hex(files.get(path) ?? new Uint8Array());

  function write(path: string, content: unknown, piece?: FilePiece) {
    if (disk.failure) return { success: false as const, error: disk.failure };
    const before = piece?.offset ? (files.get(`${path}.part`) ?? new Uint8Array()) : new Uint8Array();
    const bytes = new Uint8Array([...before, ...toBytes(content)]);
    files.delete(`${path}.part`);
    if (piece?.end !== 'discard') files.set(piece && !piece.end ? `${path}.part` : path, bytes);
    return { success: true as const, path };
  }

  const nativeFetch = globalThis.fetch;
  globalThis.fetch = async (input, init) => {
    if (!String(input).startsWith('asset:')) return nativeFetch(input, init);
    const path = pathOf(String(input));
    const bytes = files.get(path);
    const type = mimeTypeForExtension(extensionOf(path)) ?? 'application/octet-stream';
    return bytes
      ? new Response(bytes, { headers: { ETag: `"${bytes.length}"`, 'Content-Type': type } })
      : new Response(null, { status: 404 });
  };

  const { leave } = enterDesktop({
    getStorageConfig: async () => ({ success: true, rootPath: root }),
    checkDirectory: async () => ({
      exists: !disk.failure,
      isDirectory: !disk.failure,
      accessible: !disk.failure,
    }),
    async saveAssetFile({ buffer, hash, extension, rootPath, piece }) {
      const path = `${rootPath}/assets/${hash}.${extension}`;
      const answer = write(path, buffer, piece);
      if (piece?.end !== 'complete' || (await sha256Hex(files.get(path) ?? new Uint8Array())) === hash)
        return answer;
      files.delete(path);
      return { success: false, error: 'wrong hash' };
    },
    async saveAssetPiece({ buffer, transferId, extension, piece }) {
      const gathered = `${root}/assets/.${transferId}`;
      const answer = write(gathered, buffer, piece);
      const bytes = files.get(gathered);
      if (!answer.success || !bytes) return answer.success ? { success: true } : answer;
      files.delete(gathered);
      return write(`${root}/assets/${await sha256Hex(bytes)}.${extension}`, bytes);
    },
    writeBinaryFile: async ({ filePath, buffer, piece }) => write(filePath, buffer, piece),
    readAssetFile: async address => found(pathOf(address), buffer => ({ buffer, mimeType: 'image/png' })),
    statAssetFile: async address => found(pathOf(address), ({ length }) => ({ size: length })),
    hashFile: async address => {
      const bytes = files.get(pathOf(address));
      return bytes
        ? { success: true, hash: await sha256Hex(bytes) }
        : { success: false, error: 'File not found' };
    },
    checkFileExists: async path => files.has(path),
    checkAssetFiles: async addresses => addresses.map(address => files.has(pathOf(address))),

    async saveProjectFile({ projectId, content, version }) {
      const path = `${root}/projects/${projectId}.json`;
      if (version !== undefined && files.has(path) && (await versionOf(path)) !== version)
        return { success: false, error: projectFileChanged };
      return { ...write(path, content), version: await versionOf(path) };
    },
    async readProjectFile({ projectId, version: known }) {
      const path = `${root}/projects/${projectId}.json`;
      const version = await versionOf(path);
      return found(path, bytes => ({
        data: version === known ? '' : new TextDecoder().decode(bytes),
        version,
      }));
    },
    async deleteProjectFile({ projectId }) {
      files.delete(`${root}/projects/${projectId}.json`);
      return { success: true };
    },
    listProjectFiles: async () => ({
      success: true,
      projects: [...files.keys()].flatMap(path => {
        const id = /^\/root\/projects\/(.+)\.json$/.exec(path)?.[1];
        return id ? { id, lastModified: 1 } : [];
      }),
    }),
    saveProjectsIndex: async ({ content }) => write(`${root}/index.json`, content),
    readProjectsIndex: async () =>
      found(`${root}/index.json`, bytes => ({ data: new TextDecoder().decode(bytes) })),
    ...members,
  });
  return Object.assign(disk, {
    leave() {
      leave();
      globalThis.fetch = nativeFetch;
    },
  });
}
