import type { useReactFlowStoreApi } from '@xyflow/react';
import { openDocument } from '@/canvas/model/openDocument';
import { provideShownCanvas } from '@/canvas/model/placement/placeNearAnchor';
import type { CanvasViewport } from '@/canvas/model/records';
import { together } from '@/common/together';
import { coversMoved } from '@/kit/covers/covers';
import { canvasLodStore } from '../../modes/levelOfDetail';
import { setGesture } from '../gestures/interactionFlags';
import { projection } from '../projection/projection';
import { attachPane, canvasViewport } from './canvasViewport';

export type Kit = ReturnType<typeof useReactFlowStoreApi>;

/** Wheels and animations don't tell when they end: a view that has stood this long is at rest. */
const restMs = 100;

/** Names take their size later: that draws all nodes anew, and a slow machine's frames of one zoom lie far apart. */
const namesMs = 250;

const isSameViewport = (a: CanvasViewport, b: CanvasViewport) =>
  a.x === b.x && a.y === b.y && a.zoom === b.zoom;

/** The kit gets its lists past React, so a drag frame draws the nodes that move and nothing around them. */
function feed(kit: Kit) {
  const { nodes, edges } = projection.getSnapshot();
  const { setNodes, setEdges } = kit.optionsStore.getState();
  if (nodes !== kit.nodesStore.getState().nodes) setNodes(nodes);
  if (edges !== kit.edgesStore.getState().edges) setEdges(edges);
}

export function rememberViewport(): void {
  const viewport = canvasViewport.current();
  if (!isSameViewport(viewport, openDocument.viewport)) openDocument.setViewport(viewport);
}

/** Joins the mounted node-graph kit to the projection and to the document's viewport. Answers how to part them. */
export function connectKit(kit: Kit, element: HTMLElement): () => void {
  let resting: ReturnType<typeof setTimeout> | undefined;
  const pane = attachPane({
    element,
    size() {
      const { width, height } = kit.viewportStore.getState();
      return { width: width || element.clientWidth, height: height || element.clientHeight };
    },
    viewport() {
      const [x, y, zoom] = kit.viewportStore.getState().transform;
      return { x, y, zoom };
    },
    moveTo: (viewport, duration) =>
      kit.optionsStore.getState().panZoom?.setViewport(viewport, { duration, interpolate: 'linear' }),
  });

  let namesTimer: ReturnType<typeof setTimeout> | undefined;
  let namesZoom: number | undefined;
  /** Writes the zoom to the styles, by which names keep their size on the screen. */
  function sizeNames() {
    const { zoom } = canvasViewport.current();
    if (zoom !== namesZoom) element.style.setProperty('--inverse-zoom', String(1 / zoom));
    namesZoom = zoom;
  }

  function followView(hasMoved: boolean) {
    const { zoom } = canvasViewport.current();
    if (hasMoved) {
      clearTimeout(namesTimer);
      namesTimer = setTimeout(sizeNames, namesMs);
      setGesture('move', true);
      clearTimeout(resting);
      resting = setTimeout(() => {
        setGesture('move', false);
        rememberViewport();
        coversMoved();
      }, restMs);
    }
    canvasLodStore.applyZoom(zoom);
    projection.lookAt(canvasViewport.visibleBox(), zoom);
    pane.announce();
  }

  const { zoom } = canvasViewport.current();
  sizeNames();
  canvasLodStore.applyZoom(zoom);
  const stop = together(
    projection.subscribe(() => feed(kit)),
    projection.start(canvasViewport.visibleBox(), zoom),
    kit.viewportStore.subscribe((now, before) => followView(now.transform !== before.transform)),
    openDocument.subscribe('viewport', () => {
      const { viewport } = openDocument;
      if (!isSameViewport(viewport, canvasViewport.current())) canvasViewport.moveTo(viewport);
    }),
    provideShownCanvas(() => ({
      clear: canvasViewport.clearView(),
      covered: canvasViewport.coveredByCards(),
    })),
    // Cards have come to lie elsewhere.
    projection.subscribe(coversMoved),
    pane.detach,
    () => clearTimeout(resting),
    () => clearTimeout(namesTimer),
    canvasLodStore.reset,
  );
  pane.announce();
  return stop;
}
