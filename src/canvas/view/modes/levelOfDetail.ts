import { useState, useSyncExternalStore } from 'react';
import { createListeners } from '@/common/listeners';
import { markOperation } from '@/common/recentOperations';

/** Why nodes draw their cheap form: not at all, because of the zoom alone, or only while the view moves. */
export type LodDetail = 'none' | 'static' | 'gesture';

export type GestureMode = 'new-only' | 'off';

/** Low detail ends at a larger zoom than it begins, so that a hand that rests at the border causes no flicker. */
const still = { enter: 0.3, exit: 0.36 };
const moving = { enter: 0.45, exit: 0.5 };

export function isLowDetailZoom(isLow: boolean, zoom: number, isGesturing: boolean): boolean {
  const { enter, exit } = isGesturing ? moving : still;
  return zoom < (isLow ? exit : enter);
}

const atRest = {
  isLow: false,
  detail: 'none' as LodDetail,
  isGestureActive: false,
  mode: 'new-only' as GestureMode,
  epoch: 0,
  zoom: 1,
};

export function createLevelOfDetailStore(readMode: () => GestureMode = () => 'new-only') {
  const state = { ...atRest };
  const listeners = createListeners();

  function evaluate(cause?: 'lod-gesture') {
    const { zoom, mode, isLow: wasLow, detail: lastDetail } = state;
    const isLow = isLowDetailZoom(wasLow, zoom, state.isGestureActive && mode !== 'off');
    state.isLow = isLow;
    state.detail = !isLow ? 'none' : isLowDetailZoom(true, zoom, false) ? 'static' : 'gesture';
    if (isLow !== wasLow) markOperation(cause ?? (isLow ? 'lod-enter' : 'lod-exit'));
    if (isLow !== wasLow || (mode === 'new-only' && state.detail !== lastDetail)) listeners.call();
  }

  return {
    subscribe: listeners.add,
    getSnapshot: () => state.isLow,
    getDetailSnapshot: () => state.detail,
    getGestureMode: () => state.mode,
    /** Grows with every gesture, so a reader can tell whether it came during the one that runs. */
    getGestureEpoch: () => state.epoch,

    applyZoom(zoom: number) {
      state.zoom = zoom;
      evaluate();
    },
    setGestureActive(isActive: boolean) {
      if (isActive === state.isGestureActive) return;
      state.isGestureActive = isActive;
      if (isActive) state.mode = readMode();
      if (isActive && state.mode !== 'off') state.epoch++;
      evaluate('lod-gesture');
    },
    reset() {
      Object.assign(state, atRest);
    },
  };
}

export const canvasLodStore = createLevelOfDetailStore();

/** Whether a node draws its cheap form. A gesture spares the nodes that were on screen with all their detail before. */
export function useLowDetail(): boolean {
  const [mountEpoch] = useState(() => (canvasLodStore.getSnapshot() ? canvasLodStore.getGestureEpoch() : -1));
  return useSyncExternalStore(canvasLodStore.subscribe, () => {
    const detail = canvasLodStore.getDetailSnapshot();
    return detail === 'static' || (detail === 'gesture' && mountEpoch === canvasLodStore.getGestureEpoch());
  });
}
