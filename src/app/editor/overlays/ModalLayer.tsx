/*
 * Mounts a host for each listed overlay and connects the canvas's requests to them. A request from
 * the event hub becomes a change in the overlay state; the hosts read that state and show what it
 * asks for. Both effects run once per mount and hand React their way to stop.
 */
import { useEffect } from 'react';
import { startCanvasEventHub } from '@/canvas/model/hub/canvasEventHub';
import { shownImageOf } from '@/canvas/model/nodeContent';
import { openDocument } from '@/canvas/model/openDocument';
import { isContent } from '@/canvas/model/records';
import { OverlayHost } from './hostedOverlay';
import { overlayList } from './overlayList';
import { setOverlays } from './overlayState';

/** Loads the overlays' modules while the page has nothing to do. One that fails is asked for again on use. */
function warmUp(): () => void {
  // `allSettled` lets the others load when one fails, and leaves no rejection unhandled.
  const load = () => Promise.allSettled(Object.values(overlayList).map(overlay => overlay.load()));
  if (typeof requestIdleCallback === 'function') {
    // The timeout makes a page that is never idle load them after five seconds all the same.
    const callback = requestIdleCallback(load, { timeout: 5000 });
    return () => cancelIdleCallback(callback);
  }
  const timer = setTimeout(load, 3000);
  return () => clearTimeout(timer);
}

function takeRequests(): () => void {
  return startCanvasEventHub({
    document: openDocument,
    setEditingImage: editingImage => setOverlays({ editingImage }),
    handleBatchCollage: collageNodeIds => setOverlays({ showCollageEditor: true, collageNodeIds }),
    setLightboxImage: lightboxImage => setOverlays({ lightboxImage }),
    setParamSettings: paramSettings => setOverlays({ paramSettings }),
    openPanoramaFromNode: (node, source) => setOverlays({ panoramaViewer: { node, source } }),
    // Follows the connections that end at the node back to their sources. With a→n, b→n and n→c,
    // asking for n looks at a and b; a source that is gone, isn't content or shows no image is
    // dropped.
    panoramaSourcesOf: (nodeId, _nodes, connections) =>
      connections
        .flatMap(({ source, target }) => (target === nodeId && openDocument.node(source)) || [])
        .filter(isContent)
        .map(({ id, data }) => ({ nodeId: id, rawSource: shownImageOf(data) }))
        .filter(({ rawSource }) => rawSource),
  });
}

/** The one place where editors, tools and dialogs above the canvas are mounted. */
export function ModalLayer() {
  useEffect(warmUp, []);
  useEffect(takeRequests, []);
  // A closed overlay keeps its host too, which renders nothing until the state gives it props.
  return Object.entries(overlayList).map(([name, overlay]) => <OverlayHost key={name} overlay={overlay} />);
}
