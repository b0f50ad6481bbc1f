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
  const renumber = createRenumbering(bindings);
  let bound = '';
  let copiedTo = 0;
  for (const mention of parseMentions(text)) {
    bound += text.slice(copiedTo, mention.start) + rewriteMention(mention, bindings, skippedNames, renumber);
    copiedTo = mention.end;
  }
  return bound + text.slice(copiedTo);
}

/** What references are mentioned by: 图1 among pictures, 图片1 among several kinds. */
const numberPattern = /^(图|图片|视频|音频)([1-9]\d*)$/;

/**
 * Mentioned pictures that are no reference any more go along all the same. The others have moved up, so each of these gets
 * a number of its own after them.
 */
function createRenumbering(bindings: readonly MentionBinding[]) {
  const plain = (name: string) => name.replace('图片', '图');
  const taken = new Set(bindings.map(({ name }) => plain(name)));
  const given = new Map<string, string>();
  return (name: string, id: string): string => {
    const known = given.get(id);
    if (known) return known;
    const [, kind] = numberPattern.exec(name) ?? [];
    let free = name;
    for (let number = 1; taken.has(plain(free)); number++) free = `${kind}${number}`;
    taken.add(plain(free));
    given.set(id, free);
    return free;
  };
}

function rewriteMention(
  mention: MentionSpan,
  bindings: readonly MentionBinding[],
  skippedNames: ReadonlySet<string>,
  renumber: ReturnType<typeof createRenumbering>,
): string {
  const { name, alias, assetId, fullMatch } = mention;
  const isAutoName = isAutoNumberName(name);
  const nodeId = nodeIdOfImageKey(assetId);
  const sameName = bindings.find(binding => binding.name === name);
  const bindTo = (binding: MentionBinding) => boundMentionText(binding.name, binding.id, alias);

  if (assetId && nodeId !== null) {
    const ofNode = bindings.find(binding => binding.nodeId === nodeId);
    if (ofNode) return bindTo(ofNode);
    return numberPattern.test(name)
      ? boundMentionText(renumber(name, assetId), assetId, alias)
      : plainMentionText(name, alias);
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
