import { isAutoNumberName } from '@/canvas/model/mentions/assetName';
import { nodeIdOfImageKey, nodeImageKey } from '@/canvas/model/mentions/canvasItems';
import {
  type MentionSpan,
  parseMentions,
  readablePromptText,
  visiblePromptText,
} from '@/canvas/model/mentions/parseMentions';
import type { MentionedAsset } from '@/canvas/model/mentions/records';
import { type CanvasNode, isContent } from '@/canvas/model/records';
import type { ImageReference } from '../launch/references/records';
import { joinPromptParts } from './joinPromptParts';
import type { PrefixSuffix, PromptTables, StyleChoices } from './records';
import { joinToToken, numberReferenceTokens, referenceDefaultName } from './referenceTokens';
import { tidyPromptSpacing } from './spacing';
import { composeStylePrompt } from './stylePrompt';

type Tokens = ReadonlyMap<string, string>;

export interface RunPromptInput extends StyleChoices {
  apiReferences: readonly ImageReference[];
  combinedRefVideos: readonly string[];
  combinedRefAudios: readonly string[];
  nodes: readonly CanvasNode[];
  /** The text of the source nodes and what the user typed. */
  rawCombinedPrompt: string;
  mergedMentionedAssets: readonly MentionedAsset[];
  prompts: PromptTables;
  focusCropDirective?: string;
  prefixSuffix?: Partial<PrefixSuffix>;
}

function claim(map: Map<string, string>, keys: readonly (string | undefined)[], value: string) {
  for (const key of keys) if (key && !map.has(key)) map.set(key, value);
}

/** Which node holds a video or an audio, and the names that users gave, by node id and by address. */
function indexNodes(nodes: readonly CanvasNode[]) {
  const owners = new Map<string, string>();
  const names = new Map<string, string>();
  for (const { id, data } of nodes.filter(isContent)) {
    claim(owners, [data.video, data.audio], id);
    const name = data.name?.trim();
    if (name && !isAutoNumberName(name)) {
      claim(names, [id, data.video, data.audio, data.image, ...(data.images ?? [])], name);
    }
  }
  return { owners, names };
}

/** What models call a run's reference images: as the user named them, else by their numbers. */
export function referenceNamesOf(images: readonly ImageReference[], nodes: readonly CanvasNode[]): string[] {
  const { names } = indexNodes(nodes);
  return images.map(
    ({ nodeId = '', imageUrl }, index) =>
      names.get(nodeId) ?? names.get(imageUrl) ?? referenceDefaultName('image', index),
  );
}

/** The prompt that is sent. */
export function composeRunPrompt(input: RunPromptInput): string {
  const { owners, names } = indexNodes(input.nodes);
  const played = (kind: 'video' | 'audio') => (url: string) => {
    const nodeId = owners.get(url);
    return { kind, keys: [url, nodeId && nodeImageKey(nodeId, 0)], name: names.get(url) };
  };
  const references = numberReferenceTokens([
    ...input.apiReferences.map(({ assetId, nodeId, imageIndex = 0, imageUrl }) => ({
      kind: 'image' as const,
      keys: [assetId, nodeId && nodeImageKey(nodeId, imageIndex), imageUrl],
      name: names.get(nodeId ?? '') ?? names.get(imageUrl),
    })),
    ...input.combinedRefVideos.map(played('video')),
    ...input.combinedRefAudios.map(played('audio')),
  ]);
  const tokensByKey = new Map<string, string>();
  const tokensByName = new Map<string, string>();
  for (const { keys, name, token } of references) {
    claim(tokensByKey, keys, token);
    claim(tokensByName, [name], token);
  }

  const prompt = readablePromptText(
    rewriteMentionsToReferenceTokens(
      input.rawCombinedPrompt,
      tokensByKey,
      input.mergedMentionedAssets,
      tokensByName,
    ),
  );
  const movement = input.movementPrompt?.trim() ?? '';
  const style = composeStylePrompt({ ...input, movementPrompt: prompt.includes(movement) ? '' : movement });
  const additionalPrompt = [style, input.focusCropDirective].filter(Boolean).join(', ');
  return joinPromptParts(prompt, { ...input.prefixSuffix, additionalPrompt });
}

/** Turns each mention into the token of its reference, and drops those whose medium isn't sent. */
function rewriteMentionsToReferenceTokens(
  prompt: string,
  tokensByKey: Tokens,
  mentionedAssets: readonly MentionedAsset[],
  tokensByName: Tokens,
): string {
  const mentions = parseMentions(prompt);
  if (mentions.length === 0) return prompt;
  const libraryNames = new Set(
    mentionedAssets.filter(({ source }) => source === 'asset').map(({ name }) => name),
  );

  // Chinese has no blank after a name, so a plain mention takes in the words that follow it.
  function byNodeName(written: string): string | undefined {
    if (libraryNames.has(written)) return undefined;
    const [name] = [...tokensByName.keys()]
      .filter(known => written.startsWith(known) && !libraryNames.has(known))
      .sort((a, b) => b.length - a.length);
    return name && joinToToken(tokensByName.get(name) ?? '', written.slice(name.length));
  }

  function rewrite({ assetId, name, fullMatch }: MentionSpan): string {
    const asset = mentionedAssets.find(known => (assetId ? known.assetId === assetId : known.name === name));
    const keys = [assetId, asset?.assetId, asset?.imageUrl, asset?.videoUrl, asset?.audioUrl];
    const byKey = keys.map(key => tokensByKey.get(key ?? '')).find(Boolean);
    const token = assetId ? byKey : (byNodeName(name) ?? byKey);
    if (token) return `@${token}`;
    const id = assetId ?? asset?.assetId;
    const staysText = !id || (nodeIdOfImageKey(id) !== null && isAutoNumberName(name));
    return staysText ? visiblePromptText(fullMatch) : '';
  }

  const rewritten = mentions.reduceRight(
    (text, mention) => text.slice(0, mention.start) + joinToToken(rewrite(mention), text.slice(mention.end)),
    prompt,
  );
  return tidyPromptSpacing(rewritten).trim();
}
