/*
 * Lets the app use its media, conversations and projects without a disk. Nearly every member hands
 * its work to `answer`, which opens the context and turns the result or the error into one shape
 * with `success`. Media go by their hash and may come from the store or the cloud, conversations
 * are rows in the store, and projects are left to `projects`. Saves run through `save`, reads
 * through `read`, so a rule for either belongs there.
 */
import { mapWithLimit } from '@/common/async';
import type { MediaBytes } from '@/common/bridge/assetStoreApi';
import { describeConversation } from '@/common/describeConversation';
import { errorCode, errorMessage } from '@/common/errors';
import { formatBytes } from '@/common/formatBytes';
import { extensionOf } from '@/common/mediaTypes';
import type { AssetStream, MediaFacet } from '../../platformHost';
import type { WebMediaContext } from '../context';
import { ProjectRevisionConflict } from '../projects/cloudAnswers';
import { downloadAsset } from './downloadAsset';
import { findKey, hashIn, notSynced, readMedium, requireHash, resolveStream } from './readMedia';
import { rowPrefixes } from './rows';
import { saveMedium } from './saveMedia';
import { membersWithoutDisk } from './withoutDisk';

/**
 * The type of a member's first parameter, so that the signatures below follow `MediaFacet`.
 */
type Given<Member extends keyof MediaFacet> = MediaFacet[Member] extends (first: infer First) => unknown
  ? First
  : never;

/**
 * `code` is left out altogether when there is none. The literal `false` lets callers tell the
 * shapes apart by `success`.
 */
const failed = (error: string, code?: string) => ({ success: false as const, error, ...(code && { code }) });

/** Media by their hash in this browser's database and in the account's cloud; projects in the cloud. */
export function createWebMediaFacet(open: () => Promise<WebMediaContext>) {
  /** Every failure is an answer, but a conflict of revisions, which the user has to decide. */
  async function answer<Payload extends object>(work: (context: WebMediaContext) => Promise<Payload>) {
    try {
      // The payload is spread last, so work that returns `failed(...)` overrides the `true` and
      // becomes a failure without throwing.
      return { success: true as const, ...(await work(await open())) };
    } catch (error) {
      if (error instanceof ProjectRevisionConflict) throw error;
      return failed(errorMessage(error), errorCode(error));
    }
  }

  // Missing data, an empty string included, is refused before the context is opened.
  const save = async (data: MediaBytes | string | undefined, extension: string) =>
    data ? answer(context => saveMedium(context, data, extension)) : failed('缺少素材数据（dataUrl / 字节）');
  // The caller's `hash` isn't used; only the bytes and the extension go on.
  const saveAsset = ({ buffer, extension }: Given<'saveAssetCache'>) => save(buffer, extension.toLowerCase());

  async function read(context: WebMediaContext, reference: string) {
    const medium = await readMedium(context, requireHash(reference));
    // Thrown rather than returned, as `read` is also used by work that needs the blob; `answer`
    // makes a failure of it.
    if (!medium) throw new Error(notSynced);
    return { blob: medium.blob, mimeType: medium.mime };
  }

  async function locate(
    context: WebMediaContext,
    hash: string | undefined,
  ): Promise<{ exists: boolean; size?: number }> {
    if (!hash) return { exists: false };
    const cached = await context.store.getBlob(hash);
    // The size is known only for bytes in this browser. For a medium that lies in the cloud alone,
    // its key proves that it exists and `size` stays absent.
    return cached ? { exists: true, size: cached.blob.size } : { exists: !!(await findKey(context, hash)) };
  }

  // Spread first, so a member defined below wins over one of the same name.
  return {
    ...membersWithoutDisk,

    saveImage: ({ buffer, dataUrl, filename }: Given<'saveImage'>) =>
      save(buffer ?? dataUrl, extensionOf(filename)),
    saveVideo: ({ bytes, dataUrl, filename }: Given<'saveVideo'>) =>
      save(bytes ?? dataUrl, extensionOf(filename)),
    saveAudio: ({ dataUrl, audioUrl, filename }: Given<'saveAudio'>) =>
      save(dataUrl || audioUrl, extensionOf(filename)),
    async saveAudioWithMetadata({ buffer, filename }: Given<'saveAudioWithMetadata'>) {
      // The caller expects the path as `audioPath`; a failure passes through unchanged.
      const saved = await save(buffer, extensionOf(filename));
      return saved.success ? { success: true, audioPath: saved.path } : saved;
    },
    saveAssetCache: saveAsset,
    saveAssetFile: saveAsset,

    readAssetBlob: (reference: string) => answer(context => read(context, reference)),
    readAssetFile: (reference: string) =>
      answer(async context => {
        const { blob, mimeType } = await read(context, reference);
        return { buffer: new Uint8Array(await blob.arrayBuffer()), mimeType };
      }),
    async resolveAssetStream(reference: string): Promise<AssetStream> {
      // A stream reports failure by `kind`, not by `success`, so this member can't use `answer`.
      try {
        return await resolveStream(await open(), requireHash(reference));
      } catch (error) {
        return { kind: 'error', error: errorMessage(error) };
      }
    },
    statAssetFile: (reference: string) =>
      answer(async context => {
        // Takes `exists` out of the payload. A cached medium of 5 bytes answers `{ success: true,
        // size: 5 }`, one in the cloud alone just `{ success: true }`.
        const { exists, ...size } = await locate(context, requireHash(reference));
        return exists ? size : failed(notSynced);
      }),
    checkAssetFile: (reference: string) => answer(context => locate(context, hashIn(reference))),
    // Looks only in this browser's store and doesn't ask the cloud. The path it answers is the
    // hash itself.
    findFileByHash: (_base: string, _subfolder: string, hash: string) =>
      answer(async ({ store }) => ((await store.hasBlob(hash)) ? { path: hash } : failed('NOT_FOUND'))),
    deleteAssetFile: (reference: string) =>
      answer(async ({ store }) => {
        const hash = hashIn(reference);
        // Bytes that wait for an upload may exist nowhere else, so they stay. The answer is a
        // success in this case too, and for a reference without a hash.
        if (hash && !(await store.isQueued(hash))) await store.deleteBlob(hash);
        return {};
      }),
    downloadAsset: (asset: Given<'downloadAsset'>) => downloadAsset(open, asset),

    getDirectorySize: () => answer(async ({ store }) => ({ size: await store.totalBytes() })),
    getStorageInfo: () =>
      answer(async ({ store }) => {
        // There is one store, so the total and the cache are the same number.
        const size = await store.totalBytes();
        const text = formatBytes(size);
        return {
          path: 'cloud',
          totalSize: size,
          totalSizeFormatted: text,
          cacheSize: size,
          cacheSizeFormatted: text,
        };
      }),
    clearCache: () =>
      answer(async ({ store }) => {
        const before = await store.totalBytes();
        await store.evictLru(0);
        // Measured rather than assumed, because eviction keeps some media: 10 MB before and 3 MB
        // after make 7 MB freed.
        const freedSpace = before - (await store.totalBytes());
        return { freedSpace, freedSpaceFormatted: formatBytes(freedSpace) };
      }),

    // `then` supplies the empty object that `answer` spreads.
    saveConversationFile: ({ conversationId, content }: Given<'saveConversationFile'>) =>
      answer(({ store }) => store.kvSet(rowPrefixes.conversation + conversationId, content).then(() => ({}))),
    readConversationFile: (id: string) =>
      answer(async ({ store }) => {
        const data = await store.kvGet(rowPrefixes.conversation + id);
        // Only `null` means that there is no such row; a conversation saved as an empty text is
        // still found.
        return data === null ? failed('NOT_FOUND') : { data };
      }),
    deleteConversationFile: (id: string) =>
      answer(({ store }) => store.kvDelete(rowPrefixes.conversation + id).then(() => ({}))),
    getAllConversations: () =>
      answer(async ({ store }) => {
        // Reads at most 16 conversations at a time. One that can't be described becomes an empty
        // list, which `flat` then drops.
        const described = await mapWithLimit(await store.kvKeys(rowPrefixes.conversation), 16, async key => {
          const id = key.slice(rowPrefixes.conversation.length);
          return describeConversation(id, (await store.kvGet(key)) ?? '') ?? [];
        });
        return { conversations: described.flat() };
      }),

    // For this and the other project members, a `ProjectRevisionConflict` reaches the caller as a
    // rejection, so a caller has to catch as well as check `success`.
    saveProjectFile: (file: Given<'saveProjectFile'>) =>
      answer(({ projects }) => projects.saveProjectFile(file)),
    readProjectFile: (file: Given<'readProjectFile'>) =>
      answer(({ projects }) => projects.readProjectFile(file)),
    deleteProjectFile: (file: Given<'deleteProjectFile'>) =>
      answer(({ projects }) => projects.deleteProjectFile(file)),
    listProjectFiles: (root: string) => answer(({ projects }) => projects.listProjectFiles(root)),
    saveProjectsIndex: (index: Given<'saveProjectsIndex'>) =>
      answer(({ projects }) => projects.saveProjectsIndex(index)),
    readProjectsIndex: (root: string) => answer(({ projects }) => projects.readProjectsIndex(root)),
  };
}
