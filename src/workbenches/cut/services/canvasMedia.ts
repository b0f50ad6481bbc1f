/*
 * Picks the media out of the canvas nodes that the editor can use, names them apart, and fetches
 * one by the id of its node. The list is made afresh from the given nodes on each call.
 * fetchCanvasMedia looks in that same list, so a node that has since been hidden or begun loading
 * can't be fetched any more. toHostItem drops the addresses before an item goes to the page.
 */
import { isHiddenOutsideFold } from '@/canvas/model/folds/foldLinks';
import { getNodeMedia, getNodeMediaKind } from '@/canvas/model/nodeMedia';
import { getNodeCaption, getNodeDisplayName } from '@/canvas/model/nodeNames';
import { getNodePreview } from '@/canvas/model/nodePreview';
import { type CanvasNode, isContent } from '@/canvas/model/records';
import { isAssetReference } from '@/common/assetUrl';
import type { FetchedMedia, HostCanvasItem } from '@/common/cutBridge/methods';
import { nameApart } from '@/common/fileName';
import { mediaKindLabels } from '@/common/mediaTypes';
import { fetchMedia, type MediaReaders } from './media';

export interface CanvasMediaItem extends Omit<HostCanvasItem, 'thumbnail'> {
  /** The address of the original. */
  url: string;
  /** The name as lists show it. */
  caption: string;
  thumbnailSource?: string;
}

const isFetchable = (url: string) => isAssetReference(url) || /^(https?|data|blob):/.test(url);
/**
 * Number.isFinite is false for whatever is no number, so a text or undefined fails here. Zero
 * counts as an unknown length.
 */
const isSeconds = (value: unknown): value is number => Number.isFinite(value) && Number(value) > 0;

/** The finished media of the canvas, in the order of its nodes. Those of one kind have different names. */
export function listCanvasMediaItems(nodes: readonly CanvasNode[]): CanvasMediaItem[] {
  // One set per kind: an image and a video may share a name, two images may not.
  const names = { image: new Set<string>(), video: new Set<string>(), audio: new Set<string>() };
  return nodes.filter(isContent).flatMap(node => {
    const { id, data } = node;
    const isShown = !isHiddenOutsideFold(node) && !data.configNode && data.nodeKind !== 'comic';
    if (!id || !isShown || data.status === 'loading') return [];
    const kind = getNodeMediaKind(data);
    const url = kind && getNodeMedia(data)[kind];
    if (!url || !isFetchable(url)) return [];
    const taken = names[kind];
    // Counts the names taken so far: after two listed videos, the next one without a name gets the
    // video label followed by 3.
    const unnamed = `${mediaKindLabels[kind]}${taken.size + 1}`;
    const title = getNodeDisplayName(data) || unnamed;
    const name = nameApart(title, taken);
    taken.add(name);
    // For audio its own duration goes first and the general one stands in. For other kinds the
    // first entry is false, which isSeconds passes over.
    const seconds = [kind === 'audio' && data.audioDuration, data.duration].find(isSeconds);
    // The caption keeps what stands before the title in the name, found by cutting off as many
    // characters as the title has. Seconds become whole milliseconds: 2.5 gives 2500.
    return {
      nodeId: id,
      kind,
      url,
      name,
      caption: name.slice(0, -title.length) + (getNodeCaption(data) || unnamed),
      durationMs: seconds && kind !== 'image' ? Math.round(seconds * 1000) : undefined,
      thumbnailSource: getNodePreview(node).src ?? undefined,
    };
  });
}

/**
 * The page gets the caption under the key name; the distinct name is not sent along.
 */
export const toHostItem = ({ nodeId, caption, kind, durationMs }: CanvasMediaItem): HostCanvasItem => ({
  nodeId,
  name: caption,
  kind,
  durationMs,
});

export async function fetchCanvasMedia(
  nodeId: string,
  nodes: readonly CanvasNode[],
  readers: MediaReaders,
): Promise<FetchedMedia> {
  const item = listCanvasMediaItems(nodes).find(other => other.nodeId === nodeId);
  if (!item) throw new Error('画布上已经没有这个素材');
  return fetchMedia(item, readers);
}
