import type { CanvasNode, CanvasNodeData } from '@/canvas/model/records';
import { isAssetReference } from '@/common/assetUrl';
import { createLog } from '@/common/log';
import { isWebAddress } from '@/models/media/loadMedia';
import { applyMediaWriteback, type StoredFile } from '@/projects/saving/mediaWriteback';
import type { NodeWork } from '@/projects/work/createNodeWork';
import type { NodeWorkKind } from '@/projects/work/records';
import { getNodeWorkDB, type Persistence, storePersistence } from '@/storage/collections/databases';
import { audioManager } from '@/storage/services';
import { downloadHeadersFor, routeRun } from '../runner/modelAccess';
import { copyAudioToStorageRoot, generateAndSaveThumbnail, saveToFileSystem } from './mediaFiles';

/** A paid result that only its provider has. */
export interface UnstoredMedium {
  url: string;
  kind: 'image' | 'video' | 'audio';
  projectId: string;
  nodeId: string;
  apiModel?: string;
  /** When its download began; 0 when that has failed. */
  startedAt: number;
}

const log = createLog('remoteMediaSync');

/** For as long, another window may still be at it. */
const downloadMs = 60_000;

type Entry = UnstoredMedium & { id: string };

/** In a page without databases it lasts as long as the page. */
function pageList(): Persistence<Entry> {
  const entries = new Map<string, Entry>();
  return {
    loadAll: async () => [...entries.values()],
    put: async entry => entries.set(entry.id, entry),
    remove: async id => entries.delete(id),
  };
}

const list = storePersistence<Entry>(getNodeWorkDB, 'unstoredMedia') ?? pageList();
const noteFailure = (error: unknown) => log.warn('待取回的结果没有记下', error);

/** What is still to be fetched, in all projects: links of providers expire. */
export const unstoredMedia = {
  note(medium: UnstoredMedium): void {
    if (isWebAddress(medium.url)) list.put({ ...medium, id: medium.url }).catch(noteFailure);
  },
  forget(url: string): void {
    if (isWebAddress(url)) list.remove(url).catch(noteFailure);
  },
  /** The open project's nodes tell themselves what they lack. */
  async inClosedProjects(openId: string | undefined): Promise<UnstoredMedium[]> {
    const oldest = Date.now() - downloadMs;
    return (await list.loadAll()).filter(
      ({ projectId, startedAt }) => projectId !== openId && startedAt < oldest,
    );
  },
};

/** The headers that a node's medium is fetched with. */
export const downloadHeadersOf = (url: string, model: string | undefined) =>
  model && isWebAddress(url)
    ? downloadHeadersFor(url, model, routeRun(model, 'IMAGE').used.apiKey)
    : undefined;

interface FetchedMedium {
  nodeId: string;
  url: string;
  file: StoredFile;
  thumbnail?: string;
}

/** Puts the file in the place of its link, wherever the node still has that. */
export const fetchedMedia: NodeWorkKind<FetchedMedium> = {
  name: 'node.file',
  reachesCopies: true,
  merge(data, { nodeId, url, file, thumbnail }) {
    const before = { id: nodeId, data } as CanvasNode;
    const [after] = applyMediaWriteback([before], new Map([[url, file]]));
    if (!after || after === before) return undefined;
    const changed = after.data as CanvasNodeData;
    const isMain = [data.image, data.video, data.audio].includes(url);
    const fields = Object.keys(changed).filter(field => changed[field] !== data[field]);
    return {
      ...Object.fromEntries(fields.map(field => [field, changed[field]])),
      mediaUnstored: undefined,
      ...(isMain && { sourceUrl: url }),
      ...(isMain && thumbnail && { thumbnail }),
    };
  },
};

async function store({ url, kind, nodeId, apiModel }: UnstoredMedium) {
  if (kind === 'audio') {
    const assetUrl = await audioManager.saveAudioAsset(url);
    if (!isAssetReference(assetUrl)) throw new Error('no store for sounds');
    const { localFilePath = '', hash } = await copyAudioToStorageRoot(assetUrl);
    return { file: { assetUrl, filePath: localFilePath, hash } };
  }
  const saved = await saveToFileSystem(nodeId, url, kind, downloadHeadersOf(url, apiModel));
  if (!saved.success) throw new Error(saved.error);
  const { thumbnail, ...known } = await generateAndSaveThumbnail(saved, kind);
  const { assetUrl, localFilePath: filePath, hash, assetId } = { ...saved, ...known };
  return { file: { assetUrl, filePath, hash, assetId }, thumbnail };
}

/**
 * Fetches a result for a project that isn't open; the file waits for it. False when it can't be had now. No task is
 * ordered or asked for: this costs nothing.
 */
export async function fetchForClosedProject(
  medium: UnstoredMedium,
  work: Pick<NodeWork, 'landOutcome'>,
): Promise<boolean> {
  const { url, projectId, nodeId } = medium;
  try {
    const stored = await store(medium);
    await work.landOutcome(fetchedMedia, { projectId, nodeId }, { nodeId, url, ...stored });
  } catch (error) {
    log.warn('未打开的项目里有结果还没有取回，稍后重试', nodeId, error);
    return false;
  }
  unstoredMedia.forget(url);
  return true;
}
