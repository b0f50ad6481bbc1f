import type { CanvasNodeData } from '../records';

export interface AutoNameParts {
  /** The function that made the node: "截帧", "视频延长". */
  feature: string;
  /** The name of the node's source; see `autoNameSource`. */
  source?: string;
  /** The node's number among several results, counted from 1. */
  index?: number;
  total?: number;
}

const separator = ' · ';
const sourceLength = 12;

/** The name that a node hands on to what is made from it. A chain of tools keeps the name of its first source. */
export function autoNameSource(data: Partial<CanvasNodeData> | undefined): string {
  const inherited = data?.autoName?.split(separator).at(-1);
  return (data?.name || inherited || data?.fileName?.replace(/\.\w+$/, '') || '').trim();
}

/** "截帧 · 雨夜", "切片 3/9 · 海报". */
export function buildAutoName({ feature, source = '', index, total }: AutoNameParts): string {
  const count = index === undefined ? '' : ` ${index}${total ? `/${total}` : ''}`;
  const letters = [...source.trim()];
  const origin =
    letters.length > sourceLength ? `${letters.slice(0, sourceLength).join('')}…` : letters.join('');
  return [`${feature}${count}`, origin].filter(Boolean).join(separator);
}
