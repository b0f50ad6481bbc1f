import { onWindowEvent, sendWindowEvent } from '@/common/windowEvents';
import { toast } from '@/kit/dialogs/toast';
import type { DocumentStore } from '../documentStore';
import type { UndoAvailability } from '../events';
import { type CanvasHistory, createCanvasHistory } from './canvasHistory';
import { createLayerSteps, type LayerHistory } from './layerSteps';
import type { Direction } from './steps';

/** What the router takes from later rooms while the canvas is open. */
export interface UndoNeighbours {
  isBatchUploading?: () => boolean;
  layerHistory?: LayerHistory;
}

/** One undo and one redo for the user, whichever of the three histories answers. */
export interface CanvasUndoRouter {
  readonly canvasHistory: CanvasHistory['history'];
  canvasVersions: CanvasHistory['versions'];
  /** What undo and redo can do now; also sent as `orvex_undo_state` when it changes. */
  readonly availability: UndoAvailability;

  recordCanvasHistory: CanvasHistory['recordHistory'];
  recordCanvasDeleteHistory: CanvasHistory['recordDeleteHistory'];
  recordCanvasNodeMutationHistory: CanvasHistory['recordNodeMutationHistory'];
  recordCanvasPositionHistory: CanvasHistory['recordPositionHistory'];
  performCanvasAction: CanvasHistory['performAction'];
  joinCreation: CanvasHistory['joinCreation'];
  joinMoves: CanvasHistory['joinMoves'];
  forgetNode: CanvasHistory['forgetNode'];
  clearHistory: CanvasHistory['clearHistory'];
  setUndoFloor: CanvasHistory['setUndoFloor'];

  handleUndo(): void;
  handleRedo(): void;

  /** Listens to the console and to layers nodes. Answers how to stop. */
  connect(neighbours?: UndoNeighbours): () => void;
}

export interface UndoRouterOptions {
  document: Pick<
    DocumentStore,
    'nodes' | 'connections' | 'node' | 'change' | 'setNodes' | 'setSelectedNodeIds'
  >;
  isReadonly: () => boolean;
}

const nothing: UndoAvailability = { canUndo: false, canRedo: false };

export function createUndoRouter({ document, isReadonly }: UndoRouterOptions): CanvasUndoRouter {
  let neighbours: UndoNeighbours = {};
  /** Where the user changed something last: undo goes there first. */
  let lastDomain: 'canvas' | 'control' | 'layer' = 'canvas';
  let layerNodeId = '';
  let consoleStack = nothing;
  let availability = nothing;
  const stepLayers = createLayerSteps(document);
  const history = createCanvasHistory({
    document,
    isBatchUploading: () => neighbours.isBatchUploading?.() ?? false,
    onChange: publish,
  });

  function publish() {
    const canStepLayers = (direction: Direction) =>
      lastDomain === 'layer' && Boolean(neighbours.layerHistory?.canStep(layerNodeId, direction));
    const canUndo = history.canUndo || consoleStack.canUndo || canStepLayers('undo');
    const canRedo = history.canRedo || consoleStack.canRedo || canStepLayers('redo');
    if (canUndo === availability.canUndo && canRedo === availability.canRedo) return;
    availability = { canUndo, canRedo };
    sendWindowEvent('orvex_undo_state', availability);
  }

  function setConsoleStack({ canUndo, canRedo }: UndoAvailability) {
    consoleStack = { canUndo: Boolean(canUndo), canRedo: Boolean(canRedo) };
    publish();
  }

  /** Whatever is recorded makes the canvas the place of the last change. */
  function recording<Arguments extends unknown[]>(record: (...values: Arguments) => void) {
    return (...values: Arguments) => {
      lastDomain = 'canvas';
      record(...values);
    };
  }

  function step(direction: Direction) {
    if (isReadonly()) return;
    if (lastDomain === 'layer' && stepLayers(layerNodeId, direction, neighbours.layerHistory)) {
      publish();
      return;
    }
    const isUndo = direction === 'undo';
    const canCanvas = isUndo ? history.canUndo : history.canRedo;
    const canConsole = isUndo ? consoleStack.canUndo : consoleStack.canRedo;
    if (canConsole && (lastDomain === 'control' || !canCanvas)) {
      sendWindowEvent(isUndo ? 'orvex_control_history_undo' : 'orvex_control_history_redo');
    } else if (canCanvas) {
      lastDomain = 'canvas';
      if (isUndo && !history.handleUndo()) toast.info('正在生成的结果已经下单，完成后可以撤销');
      if (!isUndo) history.handleRedo();
      syncSelection();
    }
  }

  /** The restored nodes bring their own selection. What stays selected keeps its place in the order. */
  function syncSelection() {
    const selected = new Set(document.nodes.filter(node => node.selected).map(({ id }) => id));
    document.setSelectedNodeIds(previous => {
      const kept = previous.filter(id => selected.has(id));
      return kept.length === previous.length && kept.length === selected.size
        ? previous
        : [...new Set([...kept, ...selected])];
    });
  }

  return {
    get canvasHistory() {
      return history.history;
    },
    get availability() {
      return availability;
    },
    canvasVersions: history.versions,
    recordCanvasHistory: recording(history.recordHistory),
    recordCanvasDeleteHistory: recording(history.recordDeleteHistory),
    recordCanvasNodeMutationHistory: recording(history.recordNodeMutationHistory),
    recordCanvasPositionHistory: recording(history.recordPositionHistory),
    performCanvasAction: recording(history.performAction),
    joinCreation: history.joinCreation,
    joinMoves: history.joinMoves,
    forgetNode: history.forgetNode,
    clearHistory: history.clearHistory,
    setUndoFloor: history.setUndoFloor,
    handleUndo: () => step('undo'),
    handleRedo: () => step('redo'),

    connect(given = {}) {
      neighbours = given;
      const stops = [
        onWindowEvent('orvex_control_history_state', setConsoleStack),
        onWindowEvent('orvex_control_history_activity', ({ action }) => {
          if (action !== 'clear') lastDomain = 'control';
        }),
        onWindowEvent('orvex_layer_history_focus', ({ nodeId }) => {
          if (!nodeId) return;
          lastDomain = 'layer';
          layerNodeId = nodeId;
          publish();
        }),
      ];
      return () => {
        for (const stop of stops) stop();
        neighbours = {};
        setConsoleStack(nothing);
      };
    },
  };
}
