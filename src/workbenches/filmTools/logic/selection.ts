/** Where a clip begins and ends, in seconds. The end is that of its last frame. */
interface SelectionEntry {
  i: number;
  o: number;
}

/**
 * `hp` points into `hist`; entries after it are undone ones, kept for a redo. No function here
 * changes a history in place.
 */
export interface SelectionHistory {
  hist: readonly SelectionEntry[];
  /** The current entry's place. */
  hp: number;
}

export const firstSelection = (duration: number): SelectionHistory => ({
  hist: [{ i: 0, o: duration }],
  hp: 0,
});

export const currentSelection = ({ hist, hp }: SelectionHistory): SelectionEntry =>
  hist[hp] ?? { i: 0, o: 0 };

export function pushSelection(history: SelectionHistory, entry: SelectionEntry): SelectionHistory {
  const current = currentSelection(history);
  // Answering the same object keeps the redo entries when nothing has really changed; the
  // tolerance absorbs floating-point noise.
  if (Math.abs(current.i - entry.i) < 1e-9 && Math.abs(current.o - entry.o) < 1e-9) return history;
  // With three entries and `hp` at 0, one is kept, the new one follows it and `hp` becomes 1.
  return { hist: [...history.hist.slice(0, history.hp + 1), entry], hp: history.hp + 1 };
}

export const canUndoSelection = ({ hp }: SelectionHistory): boolean => hp > 0;
export const canRedoSelection = ({ hist, hp }: SelectionHistory): boolean => hp < hist.length - 1;

export const undoSelection = (history: SelectionHistory): SelectionHistory =>
  canUndoSelection(history) ? { ...history, hp: history.hp - 1 } : history;
export const redoSelection = (history: SelectionHistory): SelectionHistory =>
  canRedoSelection(history) ? { ...history, hp: history.hp + 1 } : history;
