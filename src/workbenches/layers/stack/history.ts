import type { LayerHistory } from '@/canvas/model/history/layerSteps';
import { onCanvasInstalled } from '@/canvas/model/openHistory';
import { createListeners } from '@/common/listeners';
import { sendWindowEvent } from '@/common/windowEvents';
import { joinMediaReferences } from '@/projects/collection/mediaReferences';
import type { LayerStack, RepaintVersion } from './records';
import { layersNodeData } from './stack';

type Direction = 'undo' | 'redo';

interface Steps {
  /** The oldest first. */
  undo: LayerStack[];
  /** The last undone comes last. */
  redo: LayerStack[];
}

const mostSteps = 50;

/** Versions that edits have made stay, also those of a step that is taken back. */
function keepVersions(taken: LayerStack, current: LayerStack): LayerStack {
  const versions = new Map<string, RepaintVersion[]>();
  for (const { id, repaintHistory } of current.layers)
    if (repaintHistory?.length) versions.set(id, repaintHistory);
  if (versions.size === 0) return taken;
  const layers = taken.layers.map(layer => {
    const repaintHistory = versions.get(layer.id);
    return repaintHistory ? { ...layer, repaintHistory } : layer;
  });
  return { ...taken, layers };
}

/** Each layers node has an undo of its own, as long as its project stays open. */
export function createLayerHistoryStore() {
  const nodes = new Map<string, Steps>();
  const listeners = createListeners();

  const stepsOf = (nodeId: string): Steps => nodes.get(nodeId) ?? { undo: [], redo: [] };

  function keep(nodeId: string, steps: Steps) {
    nodes.set(nodeId, steps);
    listeners.call();
  }

  return {
    /** Records a change that was made: `before` is what the node held until then. The user's next undo takes it back. */
    push(nodeId: string, before: LayerStack): void {
      keep(nodeId, { undo: [...stepsOf(nodeId).undo, before].slice(-mostSteps), redo: [] });
      sendWindowEvent('orvex_layer_history_focus', { nodeId });
    },

    canStep: (nodeId: string, direction: Direction): boolean => stepsOf(nodeId)[direction].length > 0,

    /** Answers the layers to show; nothing when there is no step to take, or while the node is being split. */
    step(nodeId: string, direction: Direction, current: LayerStack): LayerStack | undefined {
      const steps = stepsOf(nodeId);
      const taken = steps[direction].at(-1);
      if (!taken || current.status === 'splitting') return undefined;
      const opposite = direction === 'undo' ? 'redo' : 'undo';
      keep(nodeId, {
        ...steps,
        [direction]: steps[direction].slice(0, -1),
        [opposite]: [...steps[opposite], current],
      });
      return keepVersions(taken, current);
    },

    /** Copies of a project share their node ids, so no history outlives its canvas. */
    clear(): void {
      nodes.clear();
      listeners.call();
    },

    subscribe: listeners.add,
    all: (): Steps[] => [...nodes.values()],
  };
}

export const layerHistoryStore = createLayerHistoryStore();
onCanvasInstalled(layerHistoryStore.clear);
joinMediaReferences(layerHistoryStore.all);

/** How the canvas's undo reaches the layers. */
export const layerHistory: LayerHistory = {
  canStep: layerHistoryStore.canStep,
  step: (nodeId, direction, stack) => layerHistoryStore.step(nodeId, direction, stack as LayerStack),
  nodeDataOf: stack => layersNodeData(stack as LayerStack),
};
