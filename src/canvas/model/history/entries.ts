import type { CanvasConnection, CanvasNode, FoldGroup, FoldStack, Point } from '../records';

interface Taken {
  /** When the step was made, undone or redone last, as `takenNow` counts. */
  at?: number;
}

/** The whole canvas as it was. */
export interface FullEntry extends Taken {
  kind: 'full';
  nodes: CanvasNode[];
  connections: CanvasConnection[];
}

/** A change of some nodes and connections: nothing stands before a creation, and nothing after a removal. */
export interface Mutation {
  beforeNodes: CanvasNode[];
  afterNodes: CanvasNode[];
  beforeConnections: CanvasConnection[];
  afterConnections: CanvasConnection[];
}

/** A change, with the canvas as it was when the entry was made. */
export interface NodeMutationEntry extends Mutation, Taken {
  kind: 'node-mutation';
  /** All connections, so that those that return find their places. */
  order: readonly CanvasConnection[];
  /** The ids of all nodes, the topmost last, for the same. */
  nodeOrder: readonly string[];
  /** What was selected, in its order: what a step adds takes the place of the selection. */
  selected: readonly string[];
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
export interface PositionsEntry extends Taken {
  kind: 'positions';
  nodes: NodePlace[];
  /** When they stood there, as `ownWritesNow` counts. */
  stoodAt: number;
  connections: [];
}

export type HistoryEntry = FullEntry | NodeMutationEntry | PositionsEntry;

/** Whatever nodes a step may put onto the canvas, as the entry holds them. */
export function nodesIn(entry: HistoryEntry): CanvasNode[] {
  switch (entry.kind) {
    case 'full':
      return entry.nodes;
    case 'node-mutation':
      return [...entry.beforeNodes, ...entry.afterNodes];
    case 'positions':
      return [];
  }
}
