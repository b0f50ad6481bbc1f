import { createLog } from '@/common/log';
import { markOperation } from '@/common/recentOperations';
import type { DocumentStore } from '../documentStore';
import { nodesById } from '../nodeIndex';
import type { CanvasNode } from '../records';
import { type DeleteEntry, type HistoryEntry, type NodeMutationEntry, nodesIn } from './entries';
import { ownMovesBetween } from './ownMoves';
import { forgetOwnWrites, withOwnWrites } from './ownWrites';
import { createPositionsEntry } from './positions';
import { isSameEntry } from './sameEntry';
import { createFullSnapshot, snapshotLimit } from './snapshot';
import { afterOlderUndo, type CanvasLists, type Direction, holdsRuns, takeStep } from './steps';
import { restoreNode, storeNode } from './storedNodes';
import { withCompanions } from './withCompanions';
import { withoutNode } from './withoutNode';

export interface CanvasHistory {
  /** Oldest first. */
  readonly history: readonly HistoryEntry[];
  /** The last entry is redone first. */
  readonly future: readonly HistoryEntry[];
  /** The number of entries that undo leaves alone. */
  readonly undoFloor: number;
  readonly canUndo: boolean;
  readonly canRedo: boolean;
  /** Every version of a node that undo or redo may bring back, as it would. */
  versions(): CanvasNode[];

  /** Records the whole canvas. Like every recording, it comes before the change that it protects. */
  recordHistory(): void;
  recordDeleteHistory(change: Omit<DeleteEntry, 'kind' | 'order'>): void;
  recordNodeMutationHistory(change: Omit<NodeMutationEntry, 'kind' | 'order'>): void;
  /** Records where every node stands: for moves, and for folding. */
  recordPositionHistory(): void;
  /** Records the whole canvas, unless a batch upload runs, and then runs the action. */
  performAction(action: () => void): void;

  /** False when all that could be undone has to wait for runs that are under way. */
  handleUndo(): boolean;
  handleRedo(): void;

  /**
   * Counts what has just been added as made together with an earlier node: one undo takes all of it away, and undoing
   * anything else leaves it.
   */
  joinCreation(nodeId: string, companions: CanvasLists): void;
  /** Tells that nodes have moved or grown by themselves. Undoing what the hand did leaves them like that. */
  joinMoves(before: readonly CanvasNode[], after: readonly CanvasNode[]): void;
  /** Takes back the record of a node's creation, so that no step is left that does nothing. */
  forgetNode(nodeId: string): void;
  clearHistory(): void;
  clearRedo(): void;
  /** Protects the first `count` entries from undo, and drops what could be redone. */
  setUndoFloor(count: number): void;
}

export interface CanvasHistoryOptions {
  document: Pick<DocumentStore, 'nodes' | 'connections' | 'change'>;
  isBatchUploading?: () => boolean;
  /** Hears of every change of what can be undone or redone. */
  onChange?: () => void;
  sizeLimit?: number;
}

const entryLimit = 300;
const warningPause = 1500;

const log = createLog('canvas');

/** The undo and redo lists of the open document. */
export function createCanvasHistory(options: CanvasHistoryOptions): CanvasHistory {
  const { document, isBatchUploading, onChange = () => {}, sizeLimit = snapshotLimit } = options;
  let history: HistoryEntry[] = [];
  let future: HistoryEntry[] = [];
  let undoFloor = 0;
  let lastWarning = Number.NEGATIVE_INFINITY;

  function append(entry: HistoryEntry) {
    history = [...history, entry];
    const excess = history.length - entryLimit;
    if (excess <= 0) return;
    history = history.slice(excess);
    undoFloor = Math.max(0, undoFloor - excess);
  }

  function record(entry: HistoryEntry) {
    if (!isSameEntry(entry, history.at(-1))) append(entry);
    future = [];
    onChange();
  }

  function warnOfSize(size: number) {
    const now = performance.now();
    if (now - lastWarning <= warningPause) return;
    lastWarning = now;
    log.warn(`历史数据过大(${(size / 1024 / 1024).toFixed(2)} MB)，已跳过本次记录`);
  }

  function recordHistory() {
    markOperation('history-snap');
    try {
      const { snapshot, totalSize } = createFullSnapshot(document.nodes, document.connections);
      if (totalSize > sizeLimit) warnOfSize(totalSize);
      else record(snapshot);
    } catch (error) {
      log.error('历史快照创建失败:', error);
    }
  }

  function step(entry: HistoryEntry, direction: Direction): HistoryEntry {
    const { nodes, connections, opposite } = takeStep(entry, document, direction);
    document.change({ nodes, connections });
    return opposite;
  }

  return {
    get history() {
      return history;
    },
    get future() {
      return future;
    },
    get undoFloor() {
      return undoFloor;
    },
    get canUndo() {
      return history.length > undoFloor;
    },
    get canRedo() {
      return future.length > 0;
    },
    // Entries share the nodes that didn't change.
    versions: () =>
      [...new Set([...history, ...future].flatMap(nodesIn))].map(node => withOwnWrites(restoreNode(node))),

    recordHistory,
    recordDeleteHistory({ deletedNodes, deletedConnections, affectedNodes }) {
      record({
        kind: 'delete',
        order: document.connections,
        deletedNodes: deletedNodes.map(storeNode),
        deletedConnections,
        affectedNodes: affectedNodes.map(({ before, after }) => ({
          before: storeNode(before),
          after: storeNode(after),
        })),
      });
    },
    recordNodeMutationHistory({ beforeNodes, afterNodes, beforeConnections, afterConnections }) {
      record({
        kind: 'node-mutation',
        order: document.connections,
        beforeNodes: beforeNodes.map(storeNode),
        afterNodes: afterNodes.map(storeNode),
        beforeConnections,
        afterConnections,
      });
    },
    recordPositionHistory() {
      const earlier = history.findLast(entry => entry.kind === 'positions');
      record(createPositionsEntry(document.nodes, earlier));
    },
    performAction(action) {
      if (!isBatchUploading?.()) recordHistory();
      action();
    },

    handleUndo() {
      // A step that has begun what is still under way waits; those before it don't.
      for (let place = history.length - 1; place >= undoFloor; place--) {
        const entry = history[place] as HistoryEntry;
        const { nodes, connections, opposite } = takeStep(entry, document, 'undo');
        const byId = nodesById(document.nodes);
        const isSame =
          nodes.length === document.nodes.length && nodes.every(node => byId.get(node.id) === node);
        const isHeld = isSame && connections === document.connections && holdsRuns(nodes);
        if (isHeld) continue;
        const waiting = history
          .slice(place + 1)
          .map(later => afterOlderUndo(later, document.nodes, { nodes, connections }));
        document.change({ nodes, connections });
        history = [...history.slice(0, place), ...waiting];
        future = [...future, opposite];
        onChange();
        return true;
      }
      return history.length <= undoFloor;
    },
    handleRedo() {
      const entry = future.at(-1);
      if (!entry) return;
      future = future.slice(0, -1);
      append(step(entry, 'redo'));
      onChange();
    },

    joinCreation(nodeId, companions) {
      const join = (entry: HistoryEntry) => withCompanions(entry, nodeId, companions);
      history = history.map(join);
      future = future.map(join);
    },
    joinMoves(before, after) {
      const join = ownMovesBetween(before, after);
      history = history.map(join);
      future = future.map(join);
    },
    forgetNode(nodeId) {
      const rest = (entries: HistoryEntry[]) => entries.flatMap(entry => withoutNode(entry, nodeId) ?? []);
      undoFloor = rest(history.slice(0, undoFloor)).length;
      history = rest(history);
      future = rest(future);
      onChange();
    },
    clearHistory() {
      forgetOwnWrites();
      history = [];
      future = [];
      undoFloor = 0;
      onChange();
    },
    clearRedo() {
      future = [];
      onChange();
    },
    setUndoFloor(count) {
      undoFloor = Math.min(Math.max(0, count), history.length);
      future = [];
      onChange();
    },
  };
}
