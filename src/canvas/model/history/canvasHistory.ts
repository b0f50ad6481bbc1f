import type { DeleteEntry, HistoryEntry, NodeMutationEntry } from './entries';

export interface CanvasHistory {
  /** Oldest first. */
  readonly history: readonly HistoryEntry[];
  /** Its last entry is redone first. */
  readonly future: readonly HistoryEntry[];
  /** The number of entries that undo leaves alone. */
  readonly undoFloor: number;
  readonly canUndo: boolean;
  readonly canRedo: boolean;

  /** Records the whole canvas. Like every recording, it comes before the change that it protects. */
  recordHistory(): void;
  recordDeleteHistory(change: Omit<DeleteEntry, 'kind'>): void;
  recordNodeMutationHistory(change: Omit<NodeMutationEntry, 'kind'>): void;
  /** Records where every node stands: for moves, and for folding. */
  recordPositionHistory(): void;
  /** Records the whole canvas and then runs the action. */
  performAction(action: () => void): void;

  handleUndo(): void;
  handleRedo(): void;

  clearHistory(): void;
  clearRedo(): void;
  /** Protects the first `count` entries from undo, and drops what could be redone. */
  setUndoFloor(count: number): void;
}
