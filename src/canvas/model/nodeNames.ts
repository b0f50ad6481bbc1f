import { isUsableText } from '@/common/texts';
import { maxNameLength, validateAssetName, withoutForbiddenCharacters } from './mentions/assetName';
import { nodeKindFacts } from './nodeKinds';
import type { CanvasNode, CanvasNodeData } from './records';

/** The name of a workbench's node until the user gives one. */
export const workbenchTitleOf = (data: CanvasNodeData): string => nodeKindFacts(data)?.title ?? '';

const promptNameLength = 20;

/** The title above a node on the canvas; empty for a node that can only be known by its prompt. */
export const getNodeTitle = ({ name, autoName, fileName }: CanvasNodeData): string =>
  [name, autoName, fileName].find(isUsableText)?.trim() ?? '';

/** What the node is called on the canvas and in the search. */
export const getNodeCanvasName = (data: CanvasNodeData): string =>
  getNodeTitle(data) || workbenchTitleOf(data);

/** What a node is called, else the beginning of its prompt; empty where both are missing. */
export const getNodeDisplayName = (data: CanvasNodeData): string =>
  [getNodeCanvasName(data), data.prompt?.slice(0, promptNameLength)].find(isUsableText)?.trim() ?? '';

/** The display name for the user to read, in one line: dots show where a prompt goes on. Files and requests never use it. */
export function getNodeCaption(data: CanvasNodeData): string {
  const name = getNodeDisplayName(data).replace(/\s*\n\s*/g, ' ');
  return name && !getNodeCanvasName(data) && (data.prompt?.length ?? 0) > promptNameLength
    ? `${name}…`
    : name;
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
