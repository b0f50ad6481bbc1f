import { isAutoNumberName } from './assetName';
import { nodeIdOfImageKey } from './canvasItems';
import { boundMentionText, type MentionSpan, parseMentions, plainMentionText } from './parseMentions';

/** A library item or a canvas image that a mention can be bound to. */
export interface MentionBinding {
  name: string;
  id: string;
  /** Only for canvas images. */
  nodeId?: string;
}

/** Binds plain mentions to their items, and brings mentions of canvas images up to date with the canvas. */
export function bindMentionIds(
  text: string,
  bindings: readonly MentionBinding[],
  skippedNames: ReadonlySet<string> = new Set(),
): string {
  let bound = '';
  let copiedTo = 0;
  for (const mention of parseMentions(text)) {
    bound += text.slice(copiedTo, mention.start) + rewriteMention(mention, bindings, skippedNames);
    copiedTo = mention.end;
  }
  return bound + text.slice(copiedTo);
}

function rewriteMention(
  mention: MentionSpan,
  bindings: readonly MentionBinding[],
  skippedNames: ReadonlySet<string>,
): string {
  const { name, alias, assetId, fullMatch } = mention;
  const isAutoName = isAutoNumberName(name);
  const nodeId = nodeIdOfImageKey(assetId);
  const sameName = bindings.find(binding => binding.name === name);
  const bindTo = (binding: MentionBinding) => boundMentionText(binding.name, binding.id, alias);

  if (nodeId !== null) {
    const ofNode = bindings.find(binding => binding.nodeId === nodeId);
    if (ofNode) return bindTo(ofNode);
    // By its number it would mean the picture that has moved up.
    return isAutoName ? fullMatch : plainMentionText(name, alias);
  }
  if (isAutoName) return sameName ? bindTo(sameName) : fullMatch;
  if (assetId || skippedNames.has(name)) return fullMatch;
  if (sameName) return bindTo(sameName);

  const prefix = longestPrefix(name, bindings, skippedNames);
  return prefix
    ? boundMentionText(prefix.name, prefix.id) + fullMatch.slice(1 + prefix.name.length)
    : fullMatch;
}

/** The item whose name the user went on writing after: 「@猫咪跑」 means 猫咪. */
function longestPrefix(
  name: string,
  bindings: readonly MentionBinding[],
  skippedNames: ReadonlySet<string>,
): MentionBinding | undefined {
  let longest: MentionBinding | undefined;
  for (const binding of bindings) {
    const isPrefix = binding.name && binding.name !== name && name.startsWith(binding.name);
    if (!isPrefix || skippedNames.has(binding.name) || isAutoNumberName(binding.name)) continue;
    if (!longest || binding.name.length > longest.name.length) longest = binding;
  }
  return longest;
}
