import { type NodeTypes, ReactFlowProvider } from '@xyflow/react';
import { type MouseEvent, type ReactNode, useCallback, useMemo, useState } from 'react';
import { openDocument } from '@/canvas/model/openDocument';
import type { CanvasViewport } from '@/canvas/model/records';
import { canvasGround, clearRoom } from '@/kit/covers/covers';
import { takesText } from '@/kit/keys';
import { useCanvasMenu } from '../menus/openMenu';
import { CanvasFlow } from './CanvasFlow';
import styles from './canvasView.module.css';
import { CanvasControls } from './controls/CanvasControls';
import { ConnectionFeedback } from './edges/ConnectionFeedback';
import { CanvasLoadPill } from './loading/CanvasLoadPill';
import { OffscreenNodeFinder } from './loading/OffscreenNodeFinder';
import { AlignmentGuides } from './moving/AlignmentGuides';
import { Overview } from './overview/Overview';
import { MediaPreview } from './preview/MediaPreviewModal';
import { createLayout } from './projection/layout';
import { isCanvasFocusTarget } from './selecting/clicks';
import { leastHeadRoom } from './viewport/aroundNode';
import { canvasViewport } from './viewport/canvasViewport';
import { Grid } from './viewport/Grid';
import { fitted } from './viewport/viewMath';

export interface CanvasViewProps {
  /** The components for "UNIVERSAL" and "group". They fill the box that they get, and their handles have no ids. */
  nodeTypes: NodeTypes;
  /** Begin with all nodes in view, not at the document's viewport. */
  fitsAtStart: boolean;
  /** Bars, menus and layers. They may use the kit's hooks, and `ViewportPortal` to move with the canvas. */
  children?: ReactNode;
}

function openingViewport(fits: boolean): CanvasViewport {
  const bounds = fits && createLayout(openDocument.nodes, []).bounds;
  return bounds
    ? fitted(bounds, canvasViewport.onPane(clearRoom()), { head: leastHeadRoom })
    : openDocument.viewport;
}

/** Keys go to the canvas after a click on it, unless the click has put the caret somewhere or opened a menu. */
function takeFocus({ currentTarget, target }: MouseEvent<HTMLElement>) {
  if (useCanvasMenu.getState().menu) return;
  if (isCanvasFocusTarget(currentTarget, target) && !isTypingWithin(currentTarget)) {
    currentTarget.focus({ preventScroll: true });
  }
}

const isTypingWithin = (canvas: Element) =>
  canvas.contains(document.activeElement) && takesText(document.activeElement);

/** The open document as a canvas. */
export function CanvasView({ nodeTypes, fitsAtStart, children }: CanvasViewProps) {
  const [element, setElement] = useState<HTMLElement | null>(null);
  const initialViewport = useMemo(() => element && openingViewport(fitsAtStart), [element, fitsAtStart]);
  const takeElement = useCallback((canvas: HTMLElement | null) => {
    setElement(canvas);
    return canvasGround(canvas);
  }, []);
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the click only brings the keyboard here
    <div
      ref={takeElement}
      role="application"
      aria-label="画布"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the canvas takes the keys of its commands
      tabIndex={0}
      className={styles.canvas}
      onClick={takeFocus}
    >
      {element && initialViewport && (
        <ReactFlowProvider>
          <Grid />
          <Overview />
          <CanvasFlow element={element} nodeTypes={nodeTypes} initialViewport={initialViewport} />
          <AlignmentGuides />
          <ConnectionFeedback />
          <CanvasControls />
          <OffscreenNodeFinder />
          <CanvasLoadPill />
          {children}
          <MediaPreview />
        </ReactFlowProvider>
      )}
    </div>
  );
}
