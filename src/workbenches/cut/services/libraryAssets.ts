/*
 * Answers the editor's two requests about the asset library: a list of its pictures, films and
 * sounds, and the file of one of them. Both read the library anew and pass over items of other
 * types. The list then gets thumbnails a few at a time, while a single item goes on to fetchMedia,
 * which checks its size and settles its type and file name.
 */
import { mapWithLimit } from '@/common/async';
import type { BridgeParams, BridgeResult, FetchedMedia, HostMediaKind } from '@/common/cutBridge/methods';
import type { LibraryItem } from '@/storage/library/records';
import { fetchMedia, type MediaReaders, thumbnailsAtOnce } from './media';

type LibraryMedium = LibraryItem & { type: HostMediaKind };

interface Library {
  getAssets(): Promise<LibraryItem[]>;
}

const isMedium = (item: LibraryItem): item is LibraryMedium =>
  ['image', 'video', 'audio'].includes(item.type);

export async function listLibraryAssets(
  { kind }: BridgeParams<'assets.list'>,
  { getAssets, makeThumbnail }: Library & { makeThumbnail(item: LibraryMedium): Promise<string | undefined> },
): Promise<BridgeResult<'assets.list'>> {
  const items = (await getAssets()).filter(isMedium).filter(({ type }) => !kind || type === kind);
  const assets = await mapWithLimit(items, thumbnailsAtOnce, async item => {
    // A thumbnail that fails costs only itself: the item is still listed, without a picture.
    const thumbnail = await makeThumbnail(item).catch(() => undefined);
    const { id, name, type, timestamp } = item;
    return {
      id,
      name,
      kind: type,
      createdAt: timestamp,
      ...(thumbnail?.startsWith('data:') && { thumbnail }),
    };
  });
  return { assets };
}

export async function readLibraryAsset(
  { id }: BridgeParams<'assets.fetch'>,
  { getAssets, ...readers }: Library & MediaReaders,
): Promise<FetchedMedia> {
  const item = (await getAssets()).filter(isMedium).find(other => other.id === id);
  if (!item) throw new Error(`资产库里没有找到这个素材（id: ${id}）`);
  return fetchMedia({ url: item.url, name: item.name || id, kind: item.type }, readers);
}
