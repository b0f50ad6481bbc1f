import { create } from 'zustand';
import type { Point } from '@/canvas/model/records';
import { canvasViewport } from '../flow/viewport/canvasViewport';
import type { ClientPoint } from '../neighbours';

/** A line ended on empty canvas: the node that is made there takes its sources as references. */
export interface ConnectDropMenuState extends ClientPoint {
  sourceNodeId: string;
  /** All sources of a line that was drawn out of a selection. */
  sourceNodeIds?: string[];
  /** The node beside which the new one is made, after a click, which points at no place. */
  anchorId?: string;
  title?: string;
  /** Keys of the add-node list. */
  disabledKeys?: string[];
  /** The reason why no node can be made. */
  emptyHint?: string;
}

type MenuContent =
  | { kind: 'pane' | 'quick' }
  | { kind: 'node'; targetNodeId: string }
  | { kind: 'connect'; drop: ConnectDropMenuState };

/** `point` is where the menu was opened on the canvas, also when the view has moved since. */
export type CanvasMenuState = MenuContent & ClientPoint & { point: Point };

/** The canvas has one menu at a time. */
export const useCanvasMenu = create<{ menu: CanvasMenuState | null }>(() => ({ menu: null }));

function open({ clientX, clientY }: ClientPoint, content: MenuContent) {
  const point = canvasViewport.screenToFlow({ clientX, clientY });
  useCanvasMenu.setState({ menu: { ...content, clientX, clientY, point } });
}

export const openPaneMenu = (at: ClientPoint) => open(at, { kind: 'pane' });
export const openQuickMenu = (at: ClientPoint) => open(at, { kind: 'quick' });
export const openNodeMenu = (at: ClientPoint, targetNodeId: string) =>
  open(at, { kind: 'node', targetNodeId });
export const openConnectDropMenu = (drop: ConnectDropMenuState) => open(drop, { kind: 'connect', drop });

export const closeCanvasMenu = () => useCanvasMenu.setState({ menu: null });
