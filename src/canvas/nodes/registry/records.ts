import type { ComponentType } from 'react';
import type { NodeKind } from '@/canvas/model/nodeKinds';
import type { CanvasNodeData, Size } from '@/canvas/model/records';
import type { AddNodeItem } from '@/canvas/view/menus/addNodeItems';
import type { FeatureConfigs } from '@/platform/features/defaults';
import type { WaveformStatus } from '../players/useWaveform';
import type { NodeImageActions } from '../shell/imageActions';

/** A content node as everything that is drawn in, over or under it sees it. */
export interface NodeView {
  id: string;
  data: CanvasNodeData;
  size: Size;
  selected: boolean;
  /** Selected, and no other node is. */
  isOnlySelected: boolean;
  isDragging: boolean;
  isResizing: boolean;
  isHovered: boolean;
  /** Drawn at low detail: no players, no editors. */
  lodActive: boolean;
  actions: NodeImageActions;
}

/** Give a `latePart`, so that nothing loads before a node needs it. */
export type NodePart = ComponentType<{ node: NodeView }>;

/** Something that is open on some nodes. Its state lives in a store: nodes off screen are unmounted. */
export interface NodeSwitch {
  isOpen(node: NodeView): boolean;
  /** Needed when `isOpen` reads more than the node. Answers how to stop listening. */
  subscribe?(listener: () => void, nodeId: string): () => void;
}

/** How the user adds a node of a workbench. */
export interface NewNode extends Omit<AddNodeItem, 'key' | 'createData'> {
  /** The feature switch of the workbench: without the feature, the entry is gone. */
  feature?: keyof FeatureConfigs;
  /** The data of a node that begins with more than its kind. */
  createData?(sources?: readonly CanvasNodeData[]): CanvasNodeData;
}

export type NodeBodyKind = NodeKind | 'depthVideo';

export type NodePanelKind =
  'elementEdit' | 'imageTool' | 'audioEdit' | 'extendClip' | 'gridSplit' | 'workbench' | 'genInfo';

export type NodeOverlayKind = NodePanelKind | 'none';

/** Hangs under the node, at a constant size on screen. */
export interface NodePanel extends NodeSwitch {
  Panel: NodePart;
}

/** Floats over the only selected node, at a constant size on screen. */
export interface NodeBar extends NodeSwitch {
  Bar: NodePart;
}

/** Works on the node where it lies. While it is open, the node shows neither its toolbar nor a panel. */
export interface NodeEditor extends NodeSwitch {
  /** Floats over the node, at a constant size on screen. */
  Bar?: NodePart;
  /** Covers the node's body. */
  Stage?: NodePart;
}

/** Lies over the node's body. */
export interface NodeLayer extends NodeSwitch {
  Layer: NodePart;
}

/** News from a player about its sound. */
export interface SoundNews {
  /** The sound's length in seconds; 0 while it is unknown. */
  duration?: number;
  /** The place where the sound plays, in seconds. */
  time?: number;
  status?: WaveformStatus;
}

/** Works on a sound where its waveform lies. It is open as a node tool of its name (tools/nodeTool.ts). */
export interface WaveformTool {
  /** Lies over the waveform, which shows the whole sound meanwhile. */
  Overlay: NodePart;
  /** The subjects of the tool for which it shows. */
  overlaySubjects: readonly string[];
  report(nodeId: string, news: SoundNews): void;
}

/** The node that a toolbar works on: one on the canvas, or a card of a deck. */
export interface ToolbarNode extends Pick<NodeView, 'id' | 'data' | 'actions'> {
  deckMember?: boolean;
}

export interface ToolbarMenuProps {
  node: ToolbarNode;
  anchor: HTMLElement;
  /** The menu was opened with the keyboard. One that opens under the pointer leaves the focus where it is. */
  takesFocus: boolean;
  onClose(): void;
  /** While it is held, the menu stays though the pointer leaves it: for work that would be lost with it. */
  holdOpen(isHeld: boolean): void;
}

/**
 * Switches a button of the node toolbar on. An empty entry is enough where the button only sends a request
 * (toolbar/actions.ts); otherwise it says what the button does: act at once, or open a menu.
 */
export interface ToolbarActionHandler {
  isAvailable?(node: ToolbarNode): boolean;
  run?(node: ToolbarNode): void;
  /** Loads what takes long, whenever the pointer rests on the button. */
  prepare?(): void;
  Menu?: ComponentType<ToolbarMenuProps>;
}

/** How a failed node is run again when it wasn't made by an ordinary generation. */
export interface SpecialRetry {
  appliesTo(data: CanvasNodeData, nodeId: string): boolean;
  /** Absent for a node that can't be run again. */
  retry?(nodeId: string, data: CanvasNodeData): void;
  /** `retry` also makes a finished node anew from its details. */
  alsoRegenerates?: boolean;
  /** `retry` itself asks the user before it repeats an order that may have been charged. */
  asksItself?: boolean;
}
