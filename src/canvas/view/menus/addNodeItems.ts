import { AudioLines, ImageIcon, type LucideIcon, Type, Video } from 'lucide-react';
import { newNodeSize, onNodeDrop } from '@/canvas/model/commands/addNodes';
import { selectNodes } from '@/canvas/model/commands/selectNodes';
import { createConfigNodeData } from '@/canvas/model/newNodeData';
import { openDocument } from '@/canvas/model/openDocument';
import { placeAround, placeInView, revealRect } from '@/canvas/model/placement/placeInView';
import { type CanvasNodeData, isContent, type Point } from '@/canvas/model/records';
import { commandNeighbours } from '../commands/neighbours';

export interface AddNodeItem {
  key: string;
  icon: LucideIcon;
  label: string;
  /** Makes the new node's data, which may take over something from the nodes that feed it. */
  createData(sources?: readonly CanvasNodeData[]): CanvasNodeData;
}

const item = (
  key: string,
  label: string,
  icon: LucideIcon,
  createData: () => CanvasNodeData,
): AddNodeItem => ({
  key,
  label,
  icon,
  createData,
});

/** The kinds of node that the user can add now: those whose workbench is there and isn't switched off. */
export const buildAddNodeItems = (): AddNodeItem[] => [
  item('text', '文本节点', Type, () => ({ mode: 'TEXT' })),
  item('image', '图片节点', ImageIcon, () => createConfigNodeData('IMAGE')),
  item('video', '视频节点', Video, () => createConfigNodeData('VIDEO')),
  item('audio', '音频节点', AudioLines, () => createConfigNodeData('AUDIO')),
  ...commandNeighbours.workbenchNodes(),
];

let addedId: string | undefined;

/** The node that the user has added last: its prompt is typed next. */
export const isLastAdded = (nodeId: string): boolean => nodeId === addedId;

export function noteLastAdded(nodeId: string | undefined): void {
  addedId = nodeId;
}

/** Adds a node of that kind and selects it: where the user points, else in view where there is room. */
export function addNode({ createData }: AddNodeItem, point?: Point, sourceIds?: readonly string[]): void {
  const position = point ? placeAround(point, newNodeSize) : placeInView({ block: newNodeSize });
  const sources = openDocument.nodes.filter(node => isContent(node) && sourceIds?.includes(node.id));
  const data = createData(sources.map(node => node.data));
  const id = onNodeDrop('UNIVERSAL', position, data, sourceIds);
  if (!id) return;
  noteLastAdded(id);
  selectNodes([id]);
  // The others open a card, which brings them into view. A workbench's has none, nor has a text while the console is used.
  if (data.nodeKind || data.mode === 'TEXT') revealRect({ ...newNodeSize, ...position });
}
