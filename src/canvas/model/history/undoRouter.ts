import { onWindowEvent, sendWindowEvent } from '@/common/windowEvents';
import { toast } from '@/kit/dialogs/toast';
import type { DocumentStore } from '../documentStore';
import type { UndoAvailability } from '../events';
import { keepList } from '../lists';
import { selectExactly } from '../selection';
import type { HistoryAction } from './burstHistory';
import { type CanvasHistory, createCanvasHistory } from './canvasHistory';
import type { HistoryEntry } from './entries';
import { canStepLayers, createLayerSteps, type LayerHistory } from './layerSteps';
import { createStepOrder, type StepPlace } from './stepOrder';
import { type Direction, runIsUnderWay } from './steps';
import { withoutNode } from './withoutNode';

/** The functions of later rooms that the router needs while the canvas is open. */
export interface UndoNeighbours {
  isBatchUploading?: () => boolean;
  layerHistory?: LayerHistory;
}

/** One undo and one redo for the user, whichever of the three histories answers. */
export interface CanvasUndoRouter {
  readonly canvasHistory: CanvasHistory['history'];
  canvasVersions: CanvasHistory['versions'];
  /** Whether undo and redo have a step to take; also sent as `orvex_undo_state` when that changes. */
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
  document: Pick<DocumentStore, 'nodes' | 'connections' | 'selectedNodeIds' | 'node' | 'change' | 'setNodes'>;
  isReadonly: () => boolean;
}

const nothing: UndoAvailability = { canUndo: false, canRedo: false };

export function createUndoRouter({ document, isReadonly }: UndoRouterOptions): CanvasUndoRouter {
  let neighbours: UndoNeighbours = {};
  const order = createStepOrder();
  let isStepping = false;
  let consoleStack = nothing;
  let availability = nothing;
  const stepLayers = createLayerSteps(document);
  const history = createCanvasHistory({
    document,
    isBatchUploading: () => neighbours.isBatchUploading?.() ?? false,
    onChange: publish,
  });

  const canStepCanvas = (direction: Direction) => (direction === 'undo' ? history.canUndo : history.canRedo);
  const canStepConsole = (direction: Direction) =>
    direction === 'undo' ? consoleStack.canUndo : consoleStack.canRedo;

  /** The place of the latest step. What has no order, of an earlier canvas say, comes last. */
  function nextPlace(direction: Direction): StepPlace | undefined {
    const latest = order.next(direction, place => {
      if (place === 'canvas') return canStepCanvas(direction);
      if (place === 'console') return canStepConsole(direction);
      return canStepLayers(document.node(place), direction, neighbours.layerHistory);
    });
    if (latest) return latest;
    if (canStepCanvas(direction)) return 'canvas';
    return canStepConsole(direction) ? 'console' : undefined;
  }

  function publish() {
    const canUndo = nextPlace('undo') !== undefined;
    const canRedo = nextPlace('redo') !== undefined;
    if (canUndo === availability.canUndo && canRedo === availability.canRedo) return;
    availability = { canUndo, canRedo };
    sendWindowEvent('orvex_undo_state', availability);
  }

  function setConsoleStack({ canUndo, canRedo }: UndoAvailability) {
    consoleStack = { canUndo: Boolean(canUndo), canRedo: Boolean(canRedo) };
    publish();
  }

  function recording<Arguments extends unknown[]>(record: (...values: Arguments) => void) {
    return (...values: Arguments) => {
      const latest = history.history.at(-1);
      record(...values);
      if (history.history.at(-1) !== latest) order.note('canvas');
    };
  }

  /** Notes a step that the console or a layers node has made in its own history. */
  function noteElsewhere(place: StepPlace, action: HistoryAction) {
    if (isStepping || action === 'clear') return;
    if (action === 'record') order.note(place);
    else order.take(place, action);
    publish();
  }

  /** Takes a step in one of the histories. Answers false when the step has to wait for a run. */
  function stepIn(place: StepPlace, direction: Direction): boolean {
    if (place === 'console') {
      sendWindowEvent(direction === 'undo' ? 'orvex_control_history_undo' : 'orvex_control_history_redo');
      return true;
    }
    if (place !== 'canvas')
      return !neighbours.layerHistory || stepLayers(place, direction, neighbours.layerHistory);
    const selected = new Set(document.selectedNodeIds);
    const isTaken = direction === 'redo' || history.handleUndo();
    if (direction === 'redo') history.handleRedo();
    syncSelection(selected);
    return isTaken;
  }

  function step(direction: Direction) {
    const place = isReadonly() ? undefined : nextPlace(direction);
    if (!place) return;
    isStepping = true;
    try {
      if (stepIn(place, direction)) order.take(place, direction);
      else toast.info(runIsUnderWay);
    } finally {
      isStepping = false;
    }
    publish();
  }

  /**
   * Nodes that a step brings back selected become the whole selection: if the user's later selection stayed too, the
   * next Delete would take both. Without such nodes the selection stays.
   */
  function syncSelection(before: ReadonlySet<string>) {
    const shown = document.nodes.filter(({ hidden }) => !hidden);
    const returned = shown.filter(({ id, selected }) => selected && !before.has(id));
    const staying = new Set((returned.length > 0 ? returned : shown).map(({ id }) => id));
    const ids = returned.length > 0 ? [...staying] : [...before].filter(id => staying.has(id));
    document.change({
      nodes: nodes => selectExactly(nodes, ids),
      selectedNodeIds: selected => keepList(selected, ids),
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
    forgetNode(nodeId) {
      const isForgotten = (entry: HistoryEntry) => withoutNode(entry, nodeId) === undefined;
      order.forget('canvas', 'undo', history.history.map(isForgotten));
      order.forget('canvas', 'redo', history.future.map(isForgotten));
      history.forgetNode(nodeId);
    },
    clearHistory() {
      order.clear();
      history.clearHistory();
    },
    setUndoFloor: history.setUndoFloor,
    handleUndo: () => step('undo'),
    handleRedo: () => step('redo'),

    connect(given = {}) {
      neighbours = given;
      const stops = [
        onWindowEvent('orvex_control_history_state', setConsoleStack),
        onWindowEvent('orvex_control_history_activity', ({ action }) => noteElsewhere('console', action)),
        onWindowEvent('orvex_layer_history_focus', ({ nodeId, action }) => {
          if (nodeId) noteElsewhere(nodeId, action ?? 'record');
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
