import type { ReactNode } from 'react';
import type { StoreApi } from 'zustand';

/** The props of an overlay's component. */
export interface OverlayProps<Request> {
  /** The request from the event that opened the overlay. */
  request: Request;
  onClose(): void;
}

/** The state of an open overlay. A different request gets a new instance with another `turn`. */
export interface OpenedOverlay {
  request: unknown;
  turn: number;
  onClose(): void;
  /** The node with which the overlay closes. */
  nodeId?: string;
}

/** An editor, tool or dialog above the canvas. `hostedOverlay` makes one, `OverlayHost` shows it. */
export interface HostedOverlay {
  /** Loads the overlay's module ahead of use. */
  load(): Promise<unknown>;
  /**
   * Listens to the events that open the overlay, while a canvas is on the screen. Answers how to stop, which also
   * closes the overlay.
   */
  listen(): () => void;
  holdsCanvas: boolean;
  state: StoreApi<OpenedOverlay | null>;
  render(opened: OpenedOverlay): ReactNode;
}

/**
 * The connection between a workbench and the rest of the studio. Each workbench has one in its `entry.ts`, and a line
 * in `entries.ts`. It loads together with the editor, before the canvas can draw, so import large modules with
 * `import()`.
 */
export interface WorkbenchEntry {
  /** The workbench's overlays above the canvas. */
  overlays?: readonly HostedOverlay[];
  /** Runs once, when the page has drawn its first screen and has nothing to do, also on the home. */
  startPage?(): void;
  /** Runs while a canvas is on screen: node bodies, toolbar actions, seams. Answers how to stop. */
  startCanvas?(): () => void;
}
