import type { UndoAvailability } from '@/canvas/model/events';
import { isEqual } from '@/canvas/model/plainValues';

export interface UndoStacks<Snapshot> {
  past: Snapshot[];
  future: Snapshot[];
}

export type HistoryAction = 'record' | 'undo' | 'redo' | 'clear';

interface BurstHistoryOptions<Snapshot> {
  /** The live state. Its values are kept as they are, so they must never be changed in place. */
  read(): Snapshot;
  apply(snapshot: Snapshot): void;
  /** Stacks that outlive this history. */
  stacks?: UndoStacks<Snapshot>;
  /** What settles in this time after the start is no edit. */
  armMs?: number;
  /** What follows from an applied snapshot within this time belongs to it. */
  settleMs?: number;
  onActivity?(action: HistoryAction): void;
  /** Called when either value changes. */
  onAvailability?(availability: UndoAvailability): void;
}

export interface BurstHistory extends Readonly<UndoAvailability> {
  /** Tells that the live state may have changed. */
  notice(): void;
  /** Tells of a change that the user didn't make: it joins the open burst, or else the last step. */
  adopt(): void;
  undo(): void;
  redo(): void;
  clear(): void;
  /** Ends an open burst as a step. */
  stop(): void;
}

const burstMs = 500;
const mostSteps = 80;

/** Undo and redo over snapshots, in which changes that follow each other quickly make one step. */
export function startBurstHistory<Snapshot>(options: BurstHistoryOptions<Snapshot>): BurstHistory {
  const { read, apply, stacks = { past: [], future: [] }, armMs = 600, settleMs = 0, onActivity } = options;
  /** The state after the last step, and so before an open burst. */
  let baseline = read();
  let lastSeen = baseline;
  let burst: ReturnType<typeof setTimeout> | undefined;
  let isArmed = false;
  let isApplying = false;
  let settledAt = 0;
  let published = availability();
  const arming = setTimeout(() => {
    isArmed = true;
    rebase();
  }, armMs);

  function availability(): UndoAvailability {
    return { canUndo: stacks.past.length > 0 || burst !== undefined, canRedo: stacks.future.length > 0 };
  }

  function publish(action?: HistoryAction) {
    if (!isEqual(published, availability())) {
      published = availability();
      options.onAvailability?.(published);
    }
    if (action) onActivity?.(action);
  }

  function rebase() {
    clearTimeout(burst);
    burst = undefined;
    baseline = read();
    lastSeen = baseline;
  }

  function push(stack: Snapshot[], snapshot: Snapshot) {
    if (stack.push(snapshot) > mostSteps) stack.shift();
  }

  function commit() {
    if (burst === undefined) return;
    if (!isEqual(baseline, read())) {
      push(stacks.past, baseline);
      stacks.future.length = 0;
    }
    rebase();
    publish();
  }

  function step(action: 'undo' | 'redo', from: Snapshot[], to: Snapshot[]) {
    if (!isArmed) return;
    commit();
    const snapshot = from.pop();
    if (snapshot === undefined) return;
    push(to, read());
    isApplying = true;
    try {
      apply(snapshot);
    } finally {
      isApplying = false;
    }
    settledAt = Date.now() + settleMs;
    rebase();
    publish(action);
  }

  return {
    get canUndo() {
      return published.canUndo;
    },
    get canRedo() {
      return published.canRedo;
    },
    notice() {
      if (!isArmed || isApplying) return;
      if (Date.now() < settledAt) return rebase();
      const live = read();
      if (isEqual(lastSeen, live)) return;
      lastSeen = live;
      const begins = burst === undefined;
      clearTimeout(burst);
      burst = setTimeout(commit, burstMs);
      if (begins) publish('record');
    },
    adopt() {
      if (burst === undefined) rebase();
    },
    undo: () => step('undo', stacks.past, stacks.future),
    redo: () => step('redo', stacks.future, stacks.past),
    clear() {
      stacks.past.length = 0;
      stacks.future.length = 0;
      rebase();
      publish('clear');
    },
    stop() {
      clearTimeout(arming);
      commit();
    },
  };
}
