import { create } from 'zustand';
import { openDocument } from '@/canvas/model/openDocument';
import type { LayerBox } from '../stack/records';

/** A tool that opens under the selected layer. */
export type LayerTool = 'repaint' | 'retext' | 'recolor' | 'history';

interface LayerSelection {
  /** The layers node that this selection belongs to. */
  nodeId?: string;
  layerId?: string;
  /** Whether the user is drawing a box around a thing to split out. */
  boxSelect: boolean;
  /** The drawn box, until it is sent. */
  pendingBox?: LayerBox;
  tool?: LayerTool;
  /** Whether the selected layer is being moved or resized. */
  isMoving: boolean;
}

const nothing: LayerSelection = {
  nodeId: undefined,
  layerId: undefined,
  boxSelect: false,
  pendingBox: undefined,
  tool: undefined,
  isMoving: false,
};

/** The one selected layer of the whole canvas. The node and its side panel share it. */
export const layerSelectionStore = create<LayerSelection>(() => nothing);

const { getState, setState } = layerSelectionStore;

export function selectLayer(nodeId: string, layerId: string): void {
  const { nodeId: current, layerId: selected } = getState();
  if (current !== nodeId || selected !== layerId) setState({ ...nothing, nodeId, layerId });
}

export const clearLayerSelection = (): void => setState({ layerId: undefined, tool: undefined });

export const setBoxSelect = (nodeId: string, boxSelect: boolean): void =>
  setState({ ...nothing, nodeId, boxSelect });

export const setPendingBox = (pendingBox: LayerBox | undefined): void => setState({ pendingBox });

export const openLayerTool = (tool?: LayerTool): void => setState({ tool });

export const setLayerMoving = (isMoving: boolean): void =>
  setState(isMoving ? { isMoving, tool: undefined } : { isMoving });

export function releaseNodeSelection(nodeId: string): void {
  if (getState().nodeId === nodeId) setState(nothing);
}

export const selectedLayerOf = (nodeId: string): string | undefined =>
  getState().nodeId === nodeId ? getState().layerId : undefined;

export const useSelectedLayer = (nodeId: string) => layerSelectionStore(() => selectedLayerOf(nodeId));

export const useBoxSelect = (nodeId: string) =>
  layerSelectionStore(state => state.nodeId === nodeId && state.boxSelect);

/** Drops the selected layer when its node is no longer selected. Answers how to stop. */
export function startLayerSelection(): () => void {
  function release() {
    const { nodeId } = getState();
    if (nodeId && !openDocument.selectedNodeIds.includes(nodeId)) releaseNodeSelection(nodeId);
  }
  const stop = openDocument.subscribe('selectedNodeIds', release);
  return () => {
    stop();
    setState(nothing);
  };
}
