import { create } from 'zustand';

export interface FocusEditorState {
  active: boolean;
  /** Who gets the region: the console, or the workbench of a node. */
  target: 'control' | 'workbench';
  workbenchNodeId: string | null;
  /** The node on which the region is framed. */
  focusedNodeId: string | null;
  sourceName: string | null;
}

/** The mode in which the user frames a region on an image. The canvas leaves its selection alone meanwhile. */
export const focusEditorStore = create<FocusEditorState>(() => ({
  active: false,
  target: 'control',
  workbenchNodeId: null,
  focusedNodeId: null,
  sourceName: null,
}));

export function resetFocusEditor(): void {
  focusEditorStore.setState(focusEditorStore.getInitialState());
}
