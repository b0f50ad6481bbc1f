/*
 * Names a new group after what it holds, and supplies the label to show for an existing one. Each
 * grouped node is reduced to one kind; a single known kind picks the base name, while mixed, empty
 * or unknown content falls back to the general one.
 */
import { getNodePreview } from '@/canvas/model/nodePreview';
import { type CanvasNode, type GroupNode, isGroup, type NodeMode } from '@/canvas/model/records';

const groupBaseLabels: Record<string, string> = {
  image: '图片组',
  video: '视频组',
  audio: '音频组',
  text: '文本组',
};

const modeContentKinds: Record<NodeMode, string> = {
  IMAGE: 'image',
  VIDEO: 'video',
  AUDIO: 'audio',
  TEXT: 'text',
};

/** The kind of medium that a node holds, or else is meant for. */
function kindOf(node: CanvasNode): string {
  if (isGroup(node)) return 'group';
  const { kind } = getNodePreview(node);
  return kind in groupBaseLabels || !node.data.mode ? kind : modeContentKinds[node.data.mode];
}

/** "图片组 3" after "图片组 2"; "分组 1" for the first of mixed content. */
export function nextGroupLabel(nodes: readonly CanvasNode[], grouped: readonly CanvasNode[]): string {
  const [kind = '', ...otherKinds] = new Set(grouped.map(kindOf));
  const base = (otherKinds.length === 0 && groupBaseLabels[kind]) || '分组';
  const numbered = new RegExp(`^${base} (\\d+)$`);
  // Labels that do not match count as 0, so numbering starts at 1. Gaps are not filled: 1 and 3
  // give 4.
  const numbers = nodes
    .filter(isGroup)
    .map(({ data }) => Number(numbered.exec(String(data.label).trim())?.[1] ?? 0));
  return `${base} ${Math.max(0, ...numbers) + 1}`;
}

export const shownGroupLabel = ({ data }: GroupNode): string => data.label || '分组';
