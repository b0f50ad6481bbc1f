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
  /** The oldest first. */
  undo: LayerStack[];
  /** The last undone comes last. */
  redo: LayerStack[];
}

const mostSteps = 50;

/** Versions that edits have made stay, also those of a step that is taken back, and so do the words that were recognised. */
function keepFindings(taken: LayerStack, current: LayerStack): LayerStack {
  const layers = mapList(taken.layers, layer => {
    const now = findLayer(current, layer.id);
    const repaintHistory = now?.repaintHistory?.length ? now.repaintHistory : layer.repaintHistory;
    const sourceText = layer.sourceText ?? (now?.image === layer.image ? now.sourceText : undefined);
    const isSame = repaintHistory === layer.repaintHistory && sourceText === layer.sourceText;
    return isSame ? layer : withoutUndefined({ ...layer, repaintHistory, sourceText });
  });
  return layers === taken.layers ? taken : { ...taken, layers };
}

/** A layer that a model is at work on holds still: what it brings lands where the layer was when it was ordered. */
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
    /** Records a change that was made: `before` is what the node held until then. The user's next undo takes it back. */
    push(nodeId: string, before: LayerStack): void {
      keep(nodeId, { undo: [...stepsOf(nodeId).undo, before].slice(-mostSteps), redo: [] });
      sendWindowEvent('orvex_layer_history_focus', { nodeId });
    },

    canStep: (nodeId: string, direction: Direction): boolean => stepsOf(nodeId)[direction].length > 0,

    /** Answers the layers to show; nothing when there is no step to take, or a model is at work on what it would change. */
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
