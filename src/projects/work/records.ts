import type { CanvasNodeData } from '@/canvas/model/records';

export type NodePatch = Partial<CanvasNodeData>;

/** Copies of a project share their node ids, so a node is known by both. */
export interface NodePlace {
  nodeId: string;
  /** The open project unless given. */
  projectId?: string;
  /** The part of the node that is worked on, where several may be at once: a page, a layer, a stage. */
  part?: string;
}

/** One kind of work whose outcomes a workbench keeps in its nodes. */
export interface NodeWorkKind<Outcome> {
  /** Stored with every outcome that waits, so it never changes. */
  name: string;
  /**
   * Joins an outcome to all that the node holds by then, which may be days later. Nothing when it is of no use any
   * more. Each outcome is merged once.
   */
  merge(data: CanvasNodeData, outcome: Outcome): NodePatch | undefined;
  /** Hears of an outcome that has just reached its node: for the workbench's own history, for example. */
  onLanded?(nodeId: string, before: CanvasNodeData, outcome: Outcome): void;
  /** What ends the work before its time: its node's deletion, or leaving the project too. Otherwise it always goes on. */
  endsWith?: 'node' | 'project';
  /**
   * A copy of the project that was made during the work waits for its outcomes too, and may be all that is
   * left of it. Tells its node from that of a copy that doesn't wait.
   */
  reachesCopies?(data: CanvasNodeData, outcome: Outcome): boolean;
  /**
   * A node was loaded, pasted or brought back by undo, or a piece of its work has ended. What it shows half-done although
   * nobody works on it ends here: as interrupted, or by starting the work again from what it has stored. So whoever adds
   * a node for its work starts that in the same turn.
   */
  settle?(data: CanvasNodeData, node: SettledNode): NodePatch | undefined;
}

export interface SettledNode {
  projectId: string;
  nodeId: string;
  /** In this window or in another. Without a part: any work of this kind on the node. */
  isRunning(part?: string): boolean;
}

/** What a piece of work gets to work with. */
export interface NodeWorkTools<Outcome> {
  projectId: string;
  nodeId: string;
  signal: AbortSignal;
  /**
   * Hands over an outcome: plain data that can be stored. It reaches its node now or whenever project, node and the right
   * to write are there. Never fails; answers when a crash can't lose it any more. Only a full disk isn't waited for: the
   * user is told, and it is stored as soon as there is room.
   */
  land(outcome: Outcome): Promise<void>;
  /** For a queue: the node's data, as soon as its project is open and can be written. */
  whenPresent(): Promise<CanvasNodeData>;
}

export interface RunningNodeWork {
  /** Ends the work by its signal. */
  stop(): void;
  /** Settles when the work has ended, and never fails. */
  ended: Promise<void>;
}
