import type { LayerHistory } from '@/canvas/model/history/layerSteps';
import { mapList } from '@/canvas/model/lists';
import { withoutUndefined } from '@/canvas/model/nodeData';
import { onCanvasInstalled } from '@/canvas/model/openHistory';
import { isEqual } from '@/canvas/model/plainValues';
import { createListeners } from '@/common/listeners';
import { sendWindowEvent } from '@/common/windowEvents';
import { joinMediaReferences } from '@/projects/collection/mediaReferences';
import type { LayerStack } from './records';
import { isRepainting } from './repainting';
import { findLayer, layersNodeData } from './stack';

type Direction = 'undo' | 'redo';

interface Steps {
  /** Steps to undo, the oldest first. */
  undo: LayerStack[];
  /** Steps to redo, the one undone last at the end. */
  redo: LayerStack[];
}

const mostSteps = 50;

/** Keeps paid results through an undo: the versions of repainted layers, and their recognised words. */
function keepFindings(taken: LayerStack, current: LayerStack): LayerStack {
  const layers = mapList(taken.layers, layer => {
    const now = findLayer(current, layer.id);
    const { length = 0 } = layer.repaintHistory ?? [];
    const hasMore = (now?.repaintHistory?.length ?? 0) > length;
    const repaintHistory = hasMore ? now?.repaintHistory : layer.repaintHistory;
    const sourceText = layer.sourceText ?? (now?.image === layer.image ? now.sourceText : undefined);
    const isSame = repaintHistory === layer.repaintHistory && sourceText === layer.sourceText;
    return isSame ? layer : withoutUndefined({ ...layer, repaintHistory, sourceText });
  });
  return layers === taken.layers ? taken : { ...taken, layers };
}

/**
 * Whether a step would change a layer that a model is working on. Such a layer can't change, since the result is placed
 * where the layer was when it was ordered.
 */
const changesRepainted = (nodeId: string, taken: LayerStack, { layers }: LayerStack) =>
  layers.some(layer => isRepainting(nodeId, layer.id) && !isEqual(findLayer(taken, layer.id), layer));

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
    /** Records a change: `before` is the stack before it. The user's next undo takes this change back. */
    push(nodeId: string, before: LayerStack): void {
      keep(nodeId, { undo: [...stepsOf(nodeId).undo, before].slice(-mostSteps), redo: [] });
      sendWindowEvent('orvex_layer_history_focus', { nodeId });
    },

    canStep: (nodeId: string, direction: Direction): boolean => stepsOf(nodeId)[direction].length > 0,

    /**
     * Answers the stack to show. Nothing when there is no step, or when the step would change a layer that a model is
     * working on.
     */
    step(nodeId: string, direction: Direction, current: LayerStack): LayerStack | undefined {
      const steps = stepsOf(nodeId);
      const taken = steps[direction].at(-1);
      if (!taken || current.status === 'splitting' || changesRepainted(nodeId, taken, current))
        return undefined;
      const opposite = direction === 'undo' ? 'redo' : 'undo';
      keep(nodeId, {
        ...steps,
        [direction]: steps[direction].slice(0, -1),
        [opposite]: [...steps[opposite], current],
      });
      return keepFindings(taken, current);
    },

    /** Forgets all steps when another canvas opens: copies of a project share their node ids. */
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

/** The layers' history as the canvas's undo uses it. */
export const layerHistory: LayerHistory = {
  canStep: layerHistoryStore.canStep,
  step: (nodeId, direction, stack) => layerHistoryStore.step(nodeId, direction, stack as LayerStack),
  nodeDataOf: stack => layersNodeData(stack as LayerStack),
};
