import { withoutUndefined } from '@/canvas/model/nodeData';
import type { CanvasNode, CanvasNodeData } from '@/canvas/model/records';
import { isAssetReference } from '@/common/assetUrl';
import { isWebAddress } from '@/common/webAddress';
import { firstText } from '@/models/tasks/readFields';
import type { OrderKind, OrderPlace } from '@/orders/records';
import { applyMediaWriteback, type StoredFile } from '@/projects/saving/mediaWriteback';
import type { NodeWork } from '@/projects/work/createNodeWork';
import type { NodeWorkKind } from '@/projects/work/records';
import { arrivingMedia } from '@/storage/media/arrivingMedia';
import { downloadError, RefusedMediaError } from '@/storage/media/assetBytes';
import { rememberLink } from '@/storage/media/mediumKey';
import { audioManager } from '@/storage/services';
import type { GenerationTaskState } from '../records';
import type { RunResult } from '../runner/dispatchContract';
import { downloadHeadersFor, routeRun } from '../runner/modelAccess';
import { collectOrdered, nodeOrder } from '../runner/nodeOrder';
import { slotIndexOf } from '../runner/resultIds';
import type { RunNodes } from '../runner/runNodes';
import { copyAudioToStorageRoot, generateAndSaveThumbnail, saveToFileSystem } from './mediaFiles';

/** A medium that its node shows and that isn't a file yet. */
export interface ShownMedium {
  resultId: string;
  kind: 'image' | 'video' | 'audio';
  /** The address that the node holds. */
  shown: string;
  /** The medium's present address. It differs from `shown` once that link has expired. */
  url: string;
  model?: string;
}

interface FetchedMedium {
  nodeId: string;
  /** The address that the node held before. */
  url: string;
  file: StoredFile;
  thumbnail?: string;
}

/** The media of a node that still lie on somebody's server, or came with the answer and could not be stored. */
export function collectRemoteMedia({
  images = [],
  image = '',
  video = '',
  audio = '',
  mediaUnstored,
}: CanvasNodeData): { kind: ShownMedium['kind']; url: string; slot?: number }[] {
  const media = [
    ...images.map((url, slot) => ({ kind: 'image' as const, url, slot })),
    { kind: 'image' as const, url: image },
    { kind: 'video' as const, url: video },
    { kind: 'audio' as const, url: audio },
  ];
  return media.filter(({ url }) => isWebAddress(url) || (mediaUnstored && url.startsWith('data:')));
}

/** False for a node that is gone. */
export const shows = (
  { image, video, audio, images, otherAudioUrls }: CanvasNodeData = {},
  url: string,
): boolean => [image, video, audio, images, otherAudioUrls].flat().includes(url);

/** Puts a file in the place of its link, wherever the node still has that. */
export const fetchedMedia: NodeWorkKind<FetchedMedium> = {
  name: 'node.file',
  reachesCopies: () => true,
  merge(data, { nodeId, url, file, thumbnail }) {
    const before = { id: nodeId, data } as CanvasNode;
    const [after] = applyMediaWriteback([before], new Map([[url, file]]));
    if (!after || after === before) return undefined;
    const changed = after.data as CanvasNodeData;
    const fields = Object.keys(changed).filter(field => changed[field] !== data[field]);
    const { filePath, hash, assetId } = file;
    const isMain = [data.image, data.video, data.audio].includes(url);
    return {
      ...Object.fromEntries(fields.map(field => [field, changed[field]])),
      ...(shows({ ...data, otherAudioUrls: [] }, url) &&
        withoutUndefined({ localFilePath: filePath || undefined, hash, assetId, thumbnail })),
      ...(isMain && { sourceUrl: isWebAddress(url) ? url : undefined }),
      mediaUnstored: (data.mediaUnstored && collectRemoteMedia(changed).length > 0) || undefined,
    };
  },
};

async function store(medium: ShownMedium): Promise<StoredMedium> {
  const stored = await makeFile(medium);
  rememberLink(medium.shown, stored.file.assetUrl);
  return stored;
}

async function makeFile({ resultId, kind, shown, url, model }: ShownMedium): Promise<StoredMedium> {
  if (kind === 'audio') {
    const assetUrl = await audioManager.saveAudioAsset(url);
    if (!isAssetReference(assetUrl)) throw new Error('no store for sounds');
    const { localFilePath = '', hash } = await copyAudioToStorageRoot(assetUrl);
    return { file: { assetUrl, filePath: localFilePath, hash } };
  }
  // A gateway wants the key for the media that it serves itself.
  const headers =
    model && isWebAddress(url)
      ? downloadHeadersFor(url, model, routeRun(model, 'IMAGE').used.apiKey)
      : undefined;
  const save = async (headers?: Record<string, string>) => {
    const answer = await saveToFileSystem(resultId, url, kind, { headers, link: shown });
    if (answer.success) return answer;
    throw downloadError(answer.error);
  };
  const saved = await save(headers).catch(error => {
    // A storage at the gateway's address takes no key but its own.
    if (!headers || !(error instanceof RefusedMediaError)) throw error;
    return save().catch(() => Promise.reject(error));
  });
  const { thumbnail, ...known } = await generateAndSaveThumbnail(saved, kind);
  const { assetUrl, localFilePath: filePath, hash, assetId } = { ...saved, ...known };
  return { file: { assetUrl, filePath, hash, assetId }, thumbnail };
}

type StoredMedium = Omit<FetchedMedium, 'nodeId' | 'url'>;

function linksOf(result: RunResult): (string | undefined)[] {
  if ('media' in result) return [result.media.mediaUrl];
  if ('images' in result) return result.images;
  return 'sound' in result ? [result.sound.audioUrl, ...(result.sound.otherAudioUrls ?? [])] : [];
}

/**
 * Collects the results of a run for which no page waits. The run's project may stay closed for longer than links last,
 * so the results are stored as files, which the project finds when it opens.
 */
export const unawaitedRun: OrderKind<GenerationTaskState, RunResult> = {
  ...nodeOrder('', () => {}),
  async keep(result, { id, part: resultId = id }, task) {
    const fileOf = async (url: string, kind: ShownMedium['kind']) =>
      isWebAddress(url)
        ? (await store({ resultId, kind, shown: url, url, model: firstText(task, ['model']) })).file.assetUrl
        : url;
    if ('media' in result) {
      const { mediaUrl, mediaType } = result.media;
      return { media: { ...result.media, mediaUrl: await fileOf(mediaUrl, mediaType) } };
    }
    if ('images' in result)
      return { images: await Promise.all(result.images.map(url => fileOf(url, 'image'))) };
    if (!('sound' in result) || !result.sound.audioUrl) return result;
    const { audioUrl, otherAudioUrls = [] } = result.sound;
    const sounds = await Promise.all([audioUrl, ...otherAudioUrls].map(url => fileOf(url, 'audio')));
    return { sound: { ...result.sound, audioUrl: sounds[0], otherAudioUrls: sounds.slice(1) } };
  },
};

interface Collaborators {
  nodes: RunNodes;
  work: Pick<NodeWork, 'landOutcome' | 'projectNow'>;
  saveSoon(): void;
}

/** Makes files of what nodes show, whether their project is open or not. */
export function createNodeFiles({ nodes, work, saveSoon }: Collaborators) {
  /** The node as far as this page knows it. */
  function read({ projectId = '', id }: OrderPlace): CanvasNodeData | undefined {
    return work.projectNow(projectId, id) === nodes.projectOf(id) ? nodes.read(id) : undefined;
  }

  async function fetchFile(medium: ShownMedium, place: OrderPlace): Promise<void> {
    const { projectId = '', id: nodeId } = place;
    const { shown: url } = medium;
    let stored: StoredMedium;
    try {
      stored = await store(medium);
    } catch (error) {
      if (shows(read(place), url)) nodes.write(nodeId, { mediaUnstored: true });
      throw error;
    }
    const outcome = { nodeId, url, ...stored };
    // A run that still works on the node must know the file: it would write the link again.
    const data = nodes.isFollowed(nodeId) ? read(place) : undefined;
    if (!data) return work.landOutcome(fetchedMedia, { projectId, nodeId }, outcome);
    const patch = fetchedMedia.merge(data, outcome);
    if (patch) nodes.write(nodeId, patch);
    saveSoon();
  }

  /** Stores a result that its node shows by its link, as an order that costs nothing. */
  const shownFile: OrderKind<GenerationTaskState, ShownMedium, void> = {
    name: 'node.file',
    async collect(task, _, expired) {
      const links = linksOf(await collectOrdered(task, { prompt: '' }));
      const url = links[links.length > 1 ? (slotIndexOf(expired?.resultId ?? '') ?? 0) : 0];
      if (!expired || !url) throw new Error('the task names no medium');
      return { ...expired, url };
    },
    async keep(medium, place) {
      arrivingMedia.add(medium.shown);
      const data = read(place);
      // The user may have stored it himself, or be making another in its place. If that fails, this one comes back.
      const isHeld = [data, data?.previousResult].some(held => shows(held, medium.shown));
      try {
        if (!data || isHeld) await fetchFile(medium, place);
        arrivingMedia.delete(medium.shown);
      } finally {
        arrivingMedia.endTry(medium.shown);
      }
    },
  };

  return { fetchFile, shownFile };
}

export type NodeFiles = ReturnType<typeof createNodeFiles>;
