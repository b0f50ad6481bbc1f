import type { CanvasConnection, CanvasNode, FoldGroup, FoldStack, Point } from '../records';

/** The whole canvas as it was. */
export interface FullEntry {
  kind: 'full';
  nodes: CanvasNode[];
  connections: CanvasConnection[];
}

/** How the canvas was when the entry was made. */
export interface Circumstances {
  /** All connections, so that those that return find their places. */
  order?: readonly CanvasConnection[];
  /** The ids of all nodes, the topmost last, for the same. */
  nodeOrder?: readonly string[];
  /** What was selected, in its order: what a step adds takes the place of the selection. */
  selected?: readonly string[];
}

/** Nodes and connections that were removed together, and nodes that changed because of it. */
export interface DeleteEntry extends Circumstances {
  kind: 'delete';
  deletedNodes: CanvasNode[];
  deletedConnections: CanvasConnection[];
  affectedNodes: { before: CanvasNode; after: CanvasNode }[];
}

/** A change of some nodes and connections: nothing stands before a creation, and nothing after a removal. */
export interface NodeMutationEntry extends Circumstances {
  kind: 'node-mutation';
  beforeNodes: CanvasNode[];
  afterNodes: CanvasNode[];
  beforeConnections: CanvasConnection[];
  afterConnections: CanvasConnection[];
}

export interface FoldMarks {
  foldedInto?: string;
  foldStack?: FoldStack;
  foldGroup?: FoldGroup;
  foldGroupOf?: string;
}

export interface NodePlace {
  id: string;
  position: Point;
  parentId?: string | null;
  extent?: unknown;
  /** The node's fold marks, if it has any. */
  fold?: FoldMarks;
}

/** Where every node stood. */
export interface PositionsEntry {
  kind: 'positions';
  nodes: NodePlace[];
  connections: [];
}

export type HistoryEntry = FullEntry | DeleteEntry | NodeMutationEntry | PositionsEntry;

/** Whatever nodes a step may put onto the canvas, as the entry holds them. */
export function nodesIn(entry: HistoryEntry): CanvasNode[] {
  switch (entry.kind) {
    case 'full':
      return entry.nodes;
    case 'delete':
      return [...entry.deletedNodes, ...entry.affectedNodes.flatMap(({ before, after }) => [before, after])];
    case 'node-mutation':
      return [...entry.beforeNodes, ...entry.afterNodes];
    case 'positions':
      return [];
  }
}
