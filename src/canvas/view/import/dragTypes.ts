import type { CanvasNodeData } from '@/canvas/model/records';

/** The data types of the studio's own drags. */
export const dragTypes = {
  /** A new node, by its token: other pages can fill a drag with whatever they like. */
  node: 'application/reactflow',
  /** The id of a group of the toolbox. */
  toolbox: 'application/x-orvex-toolbox',
  /** A reference that is moved inside the console. */
  referenceThumbnail: 'application/x-orvex-ref-thumbnail',
} as const;

let dragged: { token: string; data: CanvasNodeData } | undefined;

/** Fills a drag with a node that the canvas is to make. */
export function dragNode(drag: DataTransfer, data: CanvasNodeData): void {
  dragged = { token: crypto.randomUUID(), data };
  drag.setData(dragTypes.node, dragged.token);
  drag.effectAllowed = 'copy';
}

/** The node of a drag that this page has filled itself. */
export const draggedNode = (drag: DataTransfer): CanvasNodeData | undefined =>
  dragged && drag.getData(dragTypes.node) === dragged.token ? dragged.data : undefined;
