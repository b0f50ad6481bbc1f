import { createStore } from 'zustand';
import { isEqual } from '@/canvas/model/plainValues';
import { toast } from '@/kit/dialogs/toast';
import { drafts } from '@/kit/drafts';
import { currentProject } from '@/projects/open/openProject';
import { changeLayers, layerStackOf } from '../../stack/changeLayers';
import type { Layer, LayerStack } from '../../stack/records';
import type { LayerChange, LayerHolder } from '../holder';
import { carryOver, holdsAllChanged } from './carryOver';

interface DraftChange {
  apply: LayerChange;
  /** Names the gesture while it goes on: a slider under the pointer, a text that is typed. */
  gesture?: string;
}

interface DraftState {
  changes: readonly DraftChange[];
  undone: readonly DraftChange[];
  /** Something is under way that will still change the layers, as words are that were just typed. */
  isWorking: boolean;
}

/** Unapplied changes from before a reload: the layers before the changes, and after them. */
interface Interrupted {
  from: Layer[];
  to: Layer[];
}

const replay = (stack: LayerStack, changes: readonly DraftChange[]) =>
  changes.reduce((current, { apply }) => apply(current), stack);

/** Whether the node lacks anything that was changed, or is being changed. */
export const isUnapplied = ({ changes, isWorking }: DraftState) => changes.length > 0 || isWorking;

export type LayerDraft = ReturnType<typeof createLayerDraft>;

/**
 * Changes of a node's layers that the node doesn't have yet. They are kept as functions, not as a result, so that other
 * changes of the node meanwhile aren't lost.
 */
export function createLayerDraft(nodeId: string) {
  const place = `layers/${currentProject()?.id}/${nodeId}`;
  const store = createStore<DraftState>(() => ({
    changes: interrupted(),
    undone: [],
    isWorking: false,
  }));
  store.subscribe(({ changes }, before) => {
    if (changes === before.changes) return;
    const stack = layerStackOf(nodeId);
    if (!stack || changes.length === 0) drafts.remove(place);
    else drafts.write(place, { from: stack.layers, to: replay(stack, changes).layers } satisfies Interrupted);
  });
  const working = new Set<Promise<unknown>>();

  const holder: LayerHolder = {
    nodeId,
    read() {
      const stack = layerStackOf(nodeId);
      return stack && replay(stack, store.getState().changes);
    },
    change: apply => add({ apply }),
  };

  function interrupted(): DraftChange[] {
    const given = layerStackOf(nodeId);
    const { from, to } = drafts.read<Partial<Interrupted>>(place, {});
    if (!given || !from || !to) return [];
    const apply: LayerChange = now => carryOver(now, from, to);
    if (!holdsAllChanged(given, from, to))
      // Delayed, since React is drawing the workbench at this moment.
      queueMicrotask(() => toast.warning('上次没有应用的修改里，有些图层已不存在，相关修改无法恢复'));
    if (!isEqual(apply(given), given)) return [{ apply }];
    drafts.remove(place);
    return [];
  }

  function add(change: DraftChange): boolean {
    const shown = holder.read();
    if (!shown || change.apply(shown) === shown) return shown !== undefined;
    const { changes } = store.getState();
    const last = changes.at(-1);
    const joinsLast = change.gesture !== undefined && change.gesture === last?.gesture;
    store.setState({ changes: [...(joinsLast ? changes.slice(0, -1) : changes), change], undone: [] });
    return true;
  }

  const drop = () => store.setState({ changes: [], undone: [] });

  async function whenWhole(): Promise<void> {
    while (working.size > 0) await Promise.allSettled(working);
  }

  return {
    ...holder,
    store,
    /** The node's present layers with the draft's changes. */
    shown: (stack: LayerStack, { changes }: DraftState) => replay(stack, changes),

    /**
     * Adds a change that replaces the previous one of the same gesture, so each must contain the whole gesture so far.
     */
    drag: (gesture: string, apply: LayerChange) => add({ apply, gesture }),
    /** Ends the gesture: the next change is a step of its own. */
    endGesture() {
      store.setState(({ changes }) => ({ changes: changes.map(({ apply }) => ({ apply })) }));
    },

    /** Takes back what was done last, also if it is still being drawn. */
    async undo(): Promise<void> {
      await whenWhole();
      const { changes, undone } = store.getState();
      const last = changes.at(-1);
      if (last) store.setState({ changes: changes.slice(0, -1), undone: [...undone, { apply: last.apply }] });
    },
    redo() {
      const { changes, undone } = store.getState();
      const next = undone.at(-1);
      if (next) store.setState({ changes: [...changes, next], undone: undone.slice(0, -1) });
    },

    /** Registers work that will still change the draft, so that applying it waits for the work. */
    track(work: Promise<unknown>): void {
      working.add(work);
      store.setState({ isWorking: true });
      void work.finally(() => {
        working.delete(work);
        store.setState({ isWorking: working.size > 0 });
      });
    },

    whenWhole,

    /** Drops all changes. */
    drop,

    /** Applies all changes to the node as one step. Answers false when the node can't be changed now. */
    async apply(): Promise<boolean> {
      await whenWhole();
      const { changes } = store.getState();
      if (changes.length === 0) return true;
      if (!changeLayers(nodeId, stack => replay(stack, changes))) return false;
      drop();
      return true;
    },
  };
}
