import { maxNameLength, validateAssetName, withoutForbiddenCharacters } from './mentions/assetName';
import { isUsableText } from './nodeContent';
import type { CanvasNode, CanvasNodeData, NodeKind } from './records';

const workbenchTitles: Partial<Record<NodeKind, string>> = {
  panorama: '720 全景',
  director3d: '3D 导演台',
  comic: '一键漫画',
  koubo: '口播',
  music: '音乐工作台',
};

/** What a workbench's node is called until the user names it. It isn't stored, or its results would inherit it. */
export const workbenchTitleOf = ({ nodeKind }: CanvasNodeData): string =>
  (nodeKind && workbenchTitles[nodeKind]) ?? '';

/** What lists call a node; empty for one that has nothing to be called by. */
export const getNodeDisplayName = ({ name, autoName, fileName, prompt }: CanvasNodeData): string =>
  [name, autoName, fileName, prompt?.slice(0, 20)].find(isUsableText)?.trim() ?? '';

/** Whole characters, never half of a pair. */
function cutToLength(text: string, length: number): string {
  let cut = '';
  for (const character of text) {
    if (cut.length + character.length > length) break;
    cut += character;
  }
  return cut;
}

/** The name that can be made of any text; empty where the rules for names refuse it. */
export function titleToNodeName(title: string): string {
  const verdict = validateAssetName(cutToLength(withoutForbiddenCharacters(title), maxNameLength));
  return verdict.ok ? verdict.name : '';
}

export const nameFromFileName = (fileName: string): string => titleToNodeName(fileName.replace(/\.\w+$/, ''));

/** The name itself while no node has it, else with a number: "海报-2". */
export function uniqueNodeName(base: string, nodes: readonly CanvasNode[]): string {
  const taken = new Set(nodes.map(({ data }) => data.name));
  let name = base;
  for (let number = 2; name && taken.has(name); number++) {
    const suffix = `-${number}`;
    name = cutToLength(base, maxNameLength - suffix.length) + suffix;
  }
  return name;
}
