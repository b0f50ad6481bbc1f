import type { LibraryItem } from '@/storage/library/records';
import { findNamedAt, isReferenceNumber } from './bindMentionIds';
import { nodeIdOfImageKey } from './canvasItems';
import { boundMentionText, type MentionSpan, overlapsSpan, parseMentions } from './parseMentions';
import type { MentionedAsset, ReferenceMentionItem } from './records';

type MentionableAsset = Pick<LibraryItem, 'id' | 'name' | 'type' | 'url' | 'sourceTemplateId'>;

export interface ResolvedMentions {
  /** The prompt with each mention bound to what it means. */
  text: string;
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

interface Named {
  id: string;
  name: string;
}

interface MentionSources<Asset, Item> {
  assets: readonly Asset[];
  canvasItems?: readonly Item[];
  /** The items that the prompt has mentioned until now. The canvas may no longer offer them. */
  known?: readonly MentionedAsset[];
}

/**
 * Finds the item that a mention means, for its chip and for the run alike. A bound mention means its own item, whatever
 * that is called now. Names decide only where no item is bound, or where the prompt was brought from elsewhere.
 */
export function findMentioned<Asset extends Named, Item extends Named>(
  { name, assetId }: Pick<MentionSpan, 'name' | 'assetId'>,
  { assets, canvasItems = [], known = [] }: MentionSources<Asset, Item>,
): { asset: Asset } | { item: Item } | { left: MentionedAsset } | undefined {
  function pick(isMeant: (item: Named) => boolean) {
    const asset = assets.find(isMeant);
    if (asset) return { asset };
    const item = canvasItems.findLast(isMeant);
    if (item) return { item };
    const left = known.find(({ assetId: id, name }) => isMeant({ id, name }));
    // A picture that came with a recipe is in no library: its address is its id.
    const isOwn = left?.source === 'canvas-node-image' || left?.assetId === left?.imageUrl;
    if (left?.imageUrl && isOwn) return { left };
    // A library item may have got another name since.
    const renamed = left && assets.find(({ id }) => id === left.assetId);
    return renamed && { asset: renamed };
  }
  const bound = assetId ? pick(({ id }) => id === assetId) : undefined;
  // The number of a picture that has gone may be another one's, also among those that the last run mentioned.
  const isGone = nodeIdOfImageKey(assetId) !== null && isReferenceNumber(name);
  return bound ?? (isGone ? undefined : pick(item => item.name === name));
}

function winnerOf(
  meant: ReturnType<typeof findMentioned<MentionableAsset, ReferenceMentionItem>>,
): Winner | undefined {
  if (!meant) return undefined;
  if ('asset' in meant) return libraryWinner(meant.asset);
  if ('item' in meant) return canvasWinner(meant.item);
  const { name: _, referenceName: __, ...left } = meant.left;
  return left;
}

/** The media that a prompt mentions, by at sign or by the plain name of something mentioned elsewhere in it. */
export function resolveMentions(
  text: string,
  assets: readonly MentionableAsset[],
  knownAssets: readonly MentionedAsset[] = [],
  canvasItems: readonly ReferenceMentionItem[] = [],
): ResolvedMentions {
  const sources = { assets, known: knownAssets, canvasItems };
  const matches: ResolvedMentions['matches'] = [];
  const mentionedAssets: MentionedAsset[] = [];
  const unknownAssetNames: string[] = [];
  const images = new Map<string, string>();
  const added = new Set<string>();
  let bound = '';
  let copiedTo = 0;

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

  const mentions = parseMentions(text);
  const plainNames = new Map<string, Winner>();
  for (const written of mentions) {
    const own = winnerOf(findMentioned(written, sources));
    const named = own || written.assetId ? undefined : findNamedAt(text, written.start, canvasItems);
    const end = written.start + 1 + (named?.name.length ?? 0);
    const mention = named
      ? { ...named, start: written.start, end, fullMatch: text.slice(written.start, end) }
      : written;
    const winner = named ? canvasWinner(named) : own;
    if (!winner) {
      unknownAssetNames.push(mention.name);
      continue;
    }
    add(winner, mention.start, mention);
    bound +=
      text.slice(copiedTo, mention.start) + boundMentionText(mention.name, winner.assetId, mention.alias);
    copiedTo = mention.end;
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
    text: bound + text.slice(copiedTo),
    matches,
    mentionedAssets,
    mentionedAssetImages: [...images.values()],
    hasUnknownAssets: unknownAssetNames.length > 0,
    unknownAssetNames,
  };
}
