import { nodeIdOfImageKey } from './canvasItems';
import { boundMentionText, boundPattern, type MentionSpan, parseMentions } from './parseMentions';

/** A library item or a canvas image that a mention can be bound to. */
export interface MentionBinding {
  name: string;
  id: string;
  /** The node of a canvas image; other items have none. */
  nodeId?: string;
}

/** References without a name are mentioned by number: 图1 among pictures, 图片1 among several kinds. */
export const isReferenceNumber = (name: string) => /^(图|图片|视频|音频)[1-9]\d*$/.test(name);

/** Binds plain mentions to their items, and brings mentions of canvas images up to date with the canvas. */
export function bindMentionIds(
  text: string,
  bindings: readonly MentionBinding[],
  skippedNames: ReadonlySet<string> = new Set(),
): string {
  const renumber = createRenumbering(bindings);
  const offered = bindings.filter(({ name }) => !skippedNames.has(name));
  let bound = '';
  let copiedTo = 0;
  for (const mention of parseMentions(text)) {
    const named = mention.assetId ? undefined : findNamedAt(text, mention.start, offered);
    const end = !named || named.name === mention.name ? mention.end : mention.start + 1 + named.name.length;
    bound += text.slice(copiedTo, mention.start);
    if (mention.assetId) bound += rewriteBound(mention, bindings, renumber);
    else
      bound += named
        ? boundMentionText(named.name, named.id, end === mention.end ? mention.alias : undefined)
        : mention.fullMatch;
    copiedTo = end;
  }
  return bound + text.slice(copiedTo);
}

/**
 * The item whose name follows an at sign. Chinese has no blank after a name, so 「@猫咪跑」 means 猫咪; but 图片12 isn't
 * 图片1.
 */
export function findNamedAt<Item extends { name: string }>(
  text: string,
  at: number,
  items: readonly Item[],
): Item | undefined {
  const isMeant = ({ name }: Item) =>
    name !== '' &&
    text.startsWith(name, at + 1) &&
    !(isReferenceNumber(name) && /\d/.test(text.charAt(at + 1 + name.length)));
  return items.filter(isMeant).sort((a, b) => b.name.length - a.name.length)[0];
}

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
    const kind = name.replace(/\d+$/, '');
    let free = name;
    for (let number = 1; taken.has(plain(free)); number++) free = `${kind}${number}`;
    taken.add(plain(free));
    given.set(id, free);
    return free;
  };
}

/** A mention of the library keeps its name; one of the canvas is called as its picture is now. */
function rewriteBound(
  { name, alias, assetId = '', fullMatch }: MentionSpan,
  bindings: readonly MentionBinding[],
  renumber: ReturnType<typeof createRenumbering>,
): string {
  const nodeId = nodeIdOfImageKey(assetId);
  if (nodeId === null) return fullMatch;
  const ofNode = bindings.find(binding => binding.nodeId === nodeId);
  if (ofNode) return boundMentionText(ofNode.name, ofNode.id, alias);
  return isReferenceNumber(name) ? boundMentionText(renumber(name, assetId), assetId, alias) : fullMatch;
}

/** Words from another place may mention pictures of the canvas that are no references here: they mean what has that name. */
export const adoptMentions = (text: string, isKnown: (id: string) => boolean): string =>
  text.replace(boundPattern, (written, name: string, id: string) =>
    nodeIdOfImageKey(id) === null || isKnown(id) ? written : `@${name}`,
  );
