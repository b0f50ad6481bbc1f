import { isUsableText } from '@/common/texts';
import { maxNameLength, validateAssetName, withoutForbiddenCharacters } from './mentions/assetName';
import { nodeKindFacts } from './nodeKinds';
import type { CanvasNode, CanvasNodeData } from './records';

/** What a workbench's node is called until the user names it. */
export const workbenchTitleOf = (data: CanvasNodeData): string => nodeKindFacts(data)?.title ?? '';

const promptNameLength = 20;

/** What stands above a node on the canvas; empty where only its prompt tells what it is. */
export const getNodeTitle = ({ name, autoName, fileName }: CanvasNodeData): string =>
  [name, autoName, fileName].find(isUsableText)?.trim() ?? '';

/** What a node is called; empty for one that has nothing to be called by. */
export const getNodeDisplayName = (data: CanvasNodeData): string =>
  [getNodeTitle(data), data.prompt?.slice(0, promptNameLength)].find(isUsableText)?.trim() ?? '';

/** The same for the user to read, who sees where a prompt goes on. No file or request is called by it. */
export function getNodeCaption(data: CanvasNodeData): string {
  const name = getNodeDisplayName(data);
  return name && !getNodeTitle(data) && (data.prompt?.length ?? 0) > promptNameLength ? `${name}…` : name;
}

/** Whole characters, never half of a pair. */
function cutToLength(text: string, length: number): string {
  let cut = '';
  for (const character of text) {
    if (cut.length + character.length > length) break;
    cut += character;
  }
  return cut;
}

/** The name that can be made of any text; empty where the rules for names refuse it. A long title is cut, its ending isn't. */
export function titleToNodeName(title: string, ending = ''): string {
  const end = cutToLength(withoutForbiddenCharacters(ending), maxNameLength);
  const verdict = validateAssetName(
    cutToLength(withoutForbiddenCharacters(title), maxNameLength - end.length) + end,
  );
  return verdict.ok ? verdict.name : '';
}

export const nameFromFileName = (fileName: string): string => titleToNodeName(fileName.replace(/\.\w+$/, ''));

export const namesOf = (nodes: readonly CanvasNode[]): Set<unknown> =>
  new Set(nodes.map(({ data }) => data.name));

/** The name itself while no node has it, else with a number: "海报-2". */
export const uniqueNodeName = (base: string, nodes: readonly CanvasNode[]) => freeName(base, namesOf(nodes));

export function freeName(base: string, taken: ReadonlySet<unknown>): string {
  let name = base;
  for (let number = 2; name && taken.has(name); number++) {
    const suffix = `-${number}`;
    name = cutToLength(base, maxNameLength - suffix.length) + suffix;
  }
  return name;
}
