import { freeNumber } from '@/canvas/model/mentions/bindMentionIds';
import { isReferenceNumber, readablePromptText } from '@/canvas/model/mentions/parseMentions';
import type { ReferenceMentionItem } from '@/canvas/model/mentions/records';
import { getNodeTitle } from '@/canvas/model/nodeNames';
import { contentNode } from '@/canvas/view/results/besideSource';
import type { PromptSourceItem } from '@/console/references/records';
import type { LibraryItem, LibraryItemType } from '@/storage/library/records';
import { readAddressBlob } from '@/storage/media/assetBytes';
import { resolveAssetUrl } from '@/storage/media/displayUrl';
import { shrinkPicture } from '../../conversation/attachments/shrinkPicture';

/** A node of the canvas or an item of the library that a question mentions. */
export interface ChatMention {
  /** The id of the reference or of the library's item. */
  id: string;
  kind: 'canvas' | 'asset';
  name: string;
  thumbnailUrl?: string;
  /** The medium's address; missing if only its name can be sent. */
  mediaUrl?: string;
  mediaKind: LibraryItemType;
  nodeId?: string;
  /** The text of the node or item, or the prompt that made it. */
  textSnapshot?: string;
  /** The address or data URL for the request. */
  resolvedUrl?: string;
}

const promptOf = (nodeId: string): string | undefined =>
  readablePromptText(contentNode(nodeId)?.data.prompt ?? '').trim() || undefined;

export function canvasItemToMention(item: ReferenceMentionItem): ChatMention {
  const { id, name, nodeId, previewUrl, imageUrl, kind = 'image' } = item;
  return {
    id,
    kind: 'canvas',
    name,
    thumbnailUrl: previewUrl || imageUrl || undefined,
    mediaUrl: (kind === 'image' && imageUrl) || undefined,
    mediaKind: kind,
    nodeId,
    textSnapshot: promptOf(nodeId),
  };
}

/**
 * A mention beside those that are there. Their numbers stay, since the question may speak of them, while the canvas gives
 * them to the next pictures.
 */
export function numberedBeside(others: readonly ChatMention[], mention: ChatMention): ChatMention {
  const taken = others.map(({ name }) => name);
  const isNumber = mention.kind === 'canvas' && isReferenceNumber(mention.name);
  return isNumber ? { ...mention, name: freeNumber(mention.name, taken) } : mention;
}

export function textNodeToMention({ nodeId }: PromptSourceItem): ChatMention {
  const name = getNodeTitle(contentNode(nodeId)?.data ?? {}) || '文本';
  return { id: nodeId, kind: 'canvas', name, mediaKind: 'text', nodeId, textSnapshot: promptOf(nodeId) };
}

export const libraryItemToMention = ({ id, name, url, type, prompt }: LibraryItem): ChatMention => ({
  id,
  kind: 'asset',
  name: name || '未命名资产',
  thumbnailUrl: url || undefined,
  mediaUrl: url || undefined,
  mediaKind: type,
  textSnapshot: prompt.trim() || undefined,
});

/** Whether a request can carry this address. */
export const isUsableMediaUrl = (url: string | null | undefined): url is string =>
  /^(data:|https?:\/\/)/.test(url ?? '');

const resolvers = {
  resolveAssetUrl,
  resolveImageForApi: async (url: string): Promise<string | null> =>
    shrinkPicture(await readAddressBlob(url, 'image/png')),
};

/** Turns a medium's address into one that a request can carry; nothing when the medium can't be read or sent. */
export async function resolveMentionUrl(
  url: string | undefined,
  kind: LibraryItemType,
  { resolveImageForApi, resolveAssetUrl } = resolvers,
): Promise<string | undefined> {
  if (!url || isUsableMediaUrl(url)) return url || undefined;
  const resolve = kind === 'image' ? resolveImageForApi : resolveAssetUrl;
  const resolved = await resolve(url).catch(() => null);
  return isUsableMediaUrl(resolved) ? resolved : undefined;
}

/** Which kinds of media a model takes. */
export type Supports = Record<'image' | 'video' | 'audio', boolean>;

/** Whether the medium itself will be sent, as far as that is known before it is read. */
export const isSentWhole = ({ mediaKind, mediaUrl }: ChatMention, supports: Supports): boolean =>
  mediaKind !== 'text' &&
  supports[mediaKind] &&
  (isUsableMediaUrl(mediaUrl) || (mediaKind === 'image' && mediaUrl !== undefined));
