import type { ReactNode } from 'react';
import type { StoreApi } from 'zustand';

/** What an overlay's component is given. */
export interface OverlayProps<Request> {
  /** What the event that opened it asked for. */
  request: Request;
  onClose(): void;
}

/** What an overlay is open with. A request that differs from the one before gets a fresh instance, and another turn. */
export interface OpenedOverlay {
  request: unknown;
  turn: number;
  onClose(): void;
  /** It closes with this node. */
  nodeId?: string;
}

/** An editor, tool or dialog above the canvas. `hostedOverlay` makes one, `OverlayHost` shows it. */
export interface HostedOverlay {
  /** Loads its module ahead of use. */
  load(): Promise<unknown>;
  /** Opens it on its events, for as long as the editor shows. Answers how to stop, which also closes it. */
  listen(): () => void;
  holdsCanvas: boolean;
  state: StoreApi<OpenedOverlay | null>;
  render(opened: OpenedOverlay): ReactNode;
}

/**
 * All that the rest of the studio knows of a workbench. Each has one in its `entry.ts`, and a line in `entries.ts`. It is
 * read with the editor, before the canvas can draw: whatever is large comes by `import()`.
 */
export interface WorkbenchEntry {
  /** What it opens above the canvas. */
  overlays?: readonly HostedOverlay[];
  /** Runs once, when the page has drawn its first screen and has nothing to do, also on the home. */
  startPage?(): void;
  /** Runs while a canvas is on screen: node bodies, toolbar actions, seams. Answers how to stop. */
  startCanvas?(): () => void;
}
