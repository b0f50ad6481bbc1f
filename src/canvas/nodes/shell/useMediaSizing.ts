import { useEffect, useRef, useState } from 'react';
import { nodeAbsoluteBox } from '@/canvas/model/geometry';
import { openDocument } from '@/canvas/model/openDocument';
import { revealRect } from '@/canvas/model/placement/placeInView';
import { isInView } from '@/canvas/model/placement/placeNearAnchor';
import { type CanvasNodeData, isContent, type Size } from '@/canvas/model/records';
import { sendWindowEvent } from '@/common/windowEvents';
import { isGridOpen } from '../body/bodyRules';
import type { MediaLoadHandler } from '../body/NodeMediaContent';
import { correctedNodeSize } from './nodeSizing';

function pixelsOf(element: HTMLImageElement | HTMLVideoElement): Size {
  return element instanceof HTMLImageElement
    ? { width: element.naturalWidth, height: element.naturalHeight }
    : { width: element.videoWidth, height: element.videoHeight };
}

/** The view follows a node that grows past its edge: a grid that unfolds, or a result that came in another shape. */
function keepInView(id: string, { width, height }: Size, hasJustArrived: boolean): void {
  const node = openDocument.node(id);
  if (!node || !isContent(node)) return;
  const box = nodeAbsoluteBox(node, openDocument.nodes);
  if (width <= box.width && height <= box.height) return;
  // A result comes unasked: the canvas must not move under a pressed button, nor to a node that the user has left.
  const isWatched = hasJustArrived && isInView(box) && !document.body.matches(':active');
  if (isWatched || isGridOpen(node.data)) revealRect({ ...box, width, height });
}

/** Gives a node the shape of its medium, or of its grid of pictures. That is no undo step. */
export function useMediaSizing(id: string, data: CanvasNodeData, size: Size) {
  const [pixels, setPixels] = useState<Size>();
  const { width, height } = correctedNodeSize(data, size, pixels) ?? {};
  const wasAwaited = useRef(false);
  useEffect(() => {
    if (data.status === 'loading') wasAwaited.current = true;
  }, [data.status]);
  useEffect(() => {
    if (!width || !height) return;
    keepInView(id, { width, height }, wasAwaited.current);
    wasAwaited.current = false;
    sendWindowEvent('orvex_node_update', { id, sizing: { width, height }, recordHistory: false });
  }, [id, width, height]);

  const handleMediaLoad: MediaLoadHandler = ({ currentTarget }) => {
    const loaded = pixelsOf(currentTarget);
    if (!loaded.width || !loaded.height) return;
    if (loaded.width !== pixels?.width || loaded.height !== pixels.height) setPixels(loaded);
  };
  return { pixels, handleMediaLoad };
}
