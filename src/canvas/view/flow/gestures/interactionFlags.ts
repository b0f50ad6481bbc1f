import { create } from 'zustand';
import { endGestureSample, type GestureKind, startGestureSample } from '@/canvas/model/quality/gestureSample';
import { renderQualityStore } from '@/canvas/model/quality/renderQuality';
import { canvasLodStore } from '../../modes/levelOfDetail';
import { createEnterExitGate, gestureExitDelay } from './enterExitGate';

/** The gestures that are under way on the canvas. */
interface Gestures {
  move: boolean;
  wheelZoom: boolean;
  nodeDrag: boolean;
  /** A marquee is being drawn. */
  selDrag: boolean;
}

export const useCanvasInteractionFlags = create<Gestures & { miniMapSuspended: boolean }>(() => ({
  move: false,
  wheelZoom: false,
  nodeDrag: false,
  selDrag: false,
  miniMapSuspended: false,
}));

const getExitDelayMs = () => gestureExitDelay(renderQualityStore.getSnapshot(), 100);

function setInteracting(isInteracting: boolean) {
  document.body.classList.toggle('canvas-interacting', isInteracting);
  renderQualityStore.setGestureActive(isInteracting);
  if (!isInteracting) endGestureSample();
}

function gateFor(set: (isOn: boolean) => void, exitDelay = getExitDelayMs) {
  return createEnterExitGate({ enter: () => set(true), exit: () => set(false), getExitDelayMs: exitDelay });
}

const gates = {
  interacting: gateFor(setInteracting),
  detail: gateFor(canvasLodStore.setGestureActive),
  miniMap: gateFor(
    miniMapSuspended => useCanvasInteractionFlags.setState({ miniMapSuspended }),
    () => 200,
  ),
};

function kindOf({ nodeDrag, selDrag, wheelZoom, move }: Gestures): GestureKind | undefined {
  if (nodeDrag) return 'node-drag';
  if (selDrag) return 'selection-drag';
  if (wheelZoom) return 'wheel-zoom';
  return move ? 'pan' : undefined;
}

/** Tells the page that a gesture begins or ends, so that what is costly can wait. */
export function setGesture(gesture: keyof Gestures, isOn: boolean): void {
  if (useCanvasInteractionFlags.getState()[gesture] === isOn) return;
  useCanvasInteractionFlags.setState({ [gesture]: isOn });
  const flags = useCanvasInteractionFlags.getState();
  const kind = kindOf(flags);
  gates.miniMap[flags.nodeDrag || flags.selDrag ? 'start' : 'end']();
  gates.detail[flags.move || flags.wheelZoom ? 'start' : 'end']();
  gates.interacting[kind ? 'start' : 'end']();
  if (kind) startGestureSample(kind);
}

/** Follows the gestures while a canvas is on screen. Answers how to stop, which also ends a gesture that still runs. */
export function startInteractionFlags(): () => void {
  const degrade = (isOn: boolean) => document.body.classList.toggle('canvas-perf-degrade', isOn);
  const followQuality = () => degrade(renderQualityStore.getSnapshot() !== 'none');
  const unsubscribe = renderQualityStore.subscribe(followQuality);
  followQuality();
  return () => {
    unsubscribe();
    degrade(false);
    for (const gate of Object.values(gates)) gate.flush();
    useCanvasInteractionFlags.setState(useCanvasInteractionFlags.getInitialState());
  };
}
