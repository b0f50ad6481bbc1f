import type { LibraryItem } from '@/storage/library/records';
import { isAutoNumberName } from './assetName';
import { nodeIdOfImageKey } from './canvasItems';
import { type MentionSpan, overlapsSpan, parseMentions } from './parseMentions';
import type { MentionedAsset, ReferenceMentionItem } from './records';

type MentionableAsset = Pick<LibraryItem, 'id' | 'name' | 'type' | 'url' | 'sourceTemplateId'>;

export interface ResolvedMentions {
  matches: { name: string; fullMatch: string; assetId: string }[];
  mentionedAssets: MentionedAsset[];
  /** The images among them, each once. */
  mentionedAssetImages: string[];
  hasUnknownAssets: boolean;
  unknownAssetNames: string[];
}

/** An item that a mention stands for: all of it but what the mention itself says. */
type Winner = Omit<MentionedAsset, 'name' | 'referenceName'>;

function libraryWinner({ id, name, type, url, sourceTemplateId }: MentionableAsset): Winner {
  const kind = type === 'video' || type === 'audio' ? type : 'image';
  return {
    assetId: id,
    source: 'asset',
    kind,
    [`${kind}Url`]: url,
    displayName: name,
    ...(sourceTemplateId && { sourceTemplateId }),
  };
}

function canvasWinner(item: ReferenceMentionItem): Winner {
  const { id, nodeId, imageIndex, imageUrl, displayName, kind = 'image' } = item;
  return { assetId: id, source: 'canvas-node-image', kind, nodeId, imageIndex, imageUrl, displayName };
}

/** A canvas image that is mentioned already, though the canvas doesn't offer it any more. */
function rememberedItem(known: MentionedAsset | undefined): ReferenceMentionItem | undefined {
  if (known?.source !== 'canvas-node-image' || nodeIdOfImageKey(known.assetId) === null) return undefined;
  const { assetId: id, name, nodeId = '', imageIndex = 0, imageUrl = '', kind = 'image' } = known;
  const displayName = known.displayName || name;
  const searchText = `${name} ${displayName}`.toLowerCase();
  return { id, name, nodeId, imageIndex, imageUrl, displayName, searchText, kind };
}

/** The media that a prompt mentions, by at sign or by the plain name of something mentioned elsewhere in it. */
export function resolveMentions(
  text: string,
  assets: readonly MentionableAsset[],
  knownAssets: readonly MentionedAsset[] = [],
  canvasItems: readonly ReferenceMentionItem[] = [],
): ResolvedMentions {
  const matches: ResolvedMentions['matches'] = [];
  const mentionedAssets: MentionedAsset[] = [];
  const unknownAssetNames: string[] = [];
  const images = new Map<string, string>();
  const added = new Set<string>();

  function add(
    winner: Winner,
    start: number,
    { name, fullMatch, alias }: Omit<MentionSpan, 'start' | 'end'>,
  ) {
    const { assetId, kind, imageUrl } = winner;
    const key = `${start} ${assetId}`;
    if (added.has(key)) return;
    added.add(key);
    matches.push({ name, fullMatch, assetId });
    const displayName = winner.displayName || name;
    mentionedAssets.push({ ...winner, name, displayName, ...(alias && { referenceName: alias }) });
    if (kind === 'image' && imageUrl) images.set(assetId || imageUrl, imageUrl);
  }

  function findWinner({ name, assetId }: MentionSpan): Winner | undefined {
    // Several items may share a name: the one that the user picked comes first.
    const isPicked = (item: { id: string; name: string }) => item.id === assetId && item.name === name;
    const pickedAsset = assets.find(isPicked);
    if (pickedAsset) return libraryWinner(pickedAsset);
    const pickedItem = canvasItems.find(isPicked);
    if (pickedItem) return canvasWinner(pickedItem);

    const known =
      knownAssets.find(asset => assetId !== undefined && asset.assetId === assetId) ??
      knownAssets.find(asset => asset.name === name);
    const byId = <Item extends { id: string }>(items: readonly Item[]) =>
      items.find(({ id }) => id === assetId) ?? items.find(({ id }) => id === known?.assetId);
    const asset = assets.find(item => item.name === name) ?? byId(assets);
    if (asset) return libraryWinner(asset);
    const isBoundNumber = isAutoNumberName(name) && nodeIdOfImageKey(assetId) !== null;
    const bound = isBoundNumber && (canvasItems.find(({ id }) => id === assetId) ?? rememberedItem(known));
    const item =
      (bound || canvasItems.findLast(candidate => candidate.name === name)) ??
      byId(canvasItems) ??
      rememberedItem(known);
    return item && canvasWinner(item);
  }

  const mentions = parseMentions(text);
  const plainNames = new Map<string, Winner>();
  for (const mention of mentions) {
    const winner = findWinner(mention);
    if (!winner) {
      unknownAssetNames.push(mention.name);
      continue;
    }
    add(winner, mention.start, mention);
    for (const name of [mention.alias, mention.name, winner.displayName]) {
      const plainName = name?.trim();
      if (plainName && !plainNames.has(plainName)) plainNames.set(plainName, winner);
    }
  }
  for (const [name, winner] of plainNames) {
    for (let at = text.indexOf(name); at >= 0; at = text.indexOf(name, at + name.length)) {
      if (!overlapsSpan(at, at + name.length, mentions)) add(winner, at, { name, fullMatch: name });
    }
  }

  return {
    matches,
    mentionedAssets,
    mentionedAssetImages: [...images.values()],
    hasUnknownAssets: unknownAssetNames.length > 0,
    unknownAssetNames,
  };
}
