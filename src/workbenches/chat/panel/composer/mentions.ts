import type { ReferenceMentionItem } from '@/canvas/model/mentions/records';
import { openDocument } from '@/canvas/model/openDocument';
import { isContent } from '@/canvas/model/records';
import type { LibraryItem, LibraryItemType } from '@/storage/library/records';
import { readAddressBlob } from '@/storage/media/assetBytes';
import { resolveAssetUrl } from '@/storage/media/displayUrl';
import { shrinkPicture } from '../../conversation/attachments/shrinkPicture';

/** Something of the canvas or the library that a question is about. */
export interface ChatMention {
  /** That of the reference or of the library's item. */
  id: string;
  kind: 'canvas' | 'asset';
  name: string;
  thumbnailUrl?: string;
  /** Missing for what can only be named. */
  mediaUrl?: string;
  mediaKind: LibraryItemType;
  nodeId?: string;
  /** What it says, or the prompt that made it. */
  textSnapshot?: string;
  /** What a request can carry. */
  resolvedUrl?: string;
}

function promptOf(nodeId: string): string | undefined {
  const node = openDocument.nodes.find(({ id }) => id === nodeId);
  return (node && isContent(node) && node.data.prompt?.trim()) || undefined;
}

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

export const libraryItemToMention = ({ id, name, url, type, prompt }: LibraryItem): ChatMention => ({
  id,
  kind: 'asset',
  name: name || '未命名资产',
  thumbnailUrl: url || undefined,
  mediaUrl: url || undefined,
  mediaKind: type,
  textSnapshot: prompt.trim() || undefined,
});

/** A request can carry it. */
export const isUsableMediaUrl = (url: string | null | undefined): url is string =>
  /^(data:|https?:\/\/)/.test(url ?? '');

const resolvers = {
  resolveAssetUrl,
  resolveImageForApi: async (url: string): Promise<string | null> =>
    shrinkPicture(await readAddressBlob(url, 'image/png')),
};

/** The address under which a request can carry a medium; nothing for one that can't be read or sent. */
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

/** Whether the medium itself goes with the question, as far as that can be told before it is read. */
export const isSentWhole = ({ mediaKind, mediaUrl }: ChatMention, supports: Supports): boolean =>
  mediaKind !== 'text' &&
  supports[mediaKind] &&
  (isUsableMediaUrl(mediaUrl) || (mediaKind === 'image' && mediaUrl !== undefined));
