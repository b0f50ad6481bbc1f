import { useEffect, useRef, useState } from 'react';
import { type Box, nodeAbsoluteBox } from '@/canvas/model/geometry';
import { openDocument } from '@/canvas/model/openDocument';
import { moveClear } from '@/canvas/model/placement/moveClear';
import { revealRect } from '@/canvas/model/placement/placeInView';
import { isInView } from '@/canvas/model/placement/placeNearAnchor';
import type { CanvasNodeData, Size } from '@/canvas/model/records';
import { growToHoldMembers } from '@/canvas/view/groups/arrangeGroup';
import { patchNode } from '@/projects/nodePatches';
import { isGridOpen } from '../body/bodyRules';
import type { MediaLoadHandler } from '../body/NodeMediaContent';
import { isJustMade } from './isJustMade';
import { correctedNodeSize } from './nodeSizing';

function pixelsOf(element: HTMLImageElement | HTMLVideoElement): Size {
  return element instanceof HTMLImageElement
    ? { width: element.naturalWidth, height: element.naturalHeight }
    : { width: element.videoWidth, height: element.videoHeight };
}

function placeOf(id: string): Box | undefined {
  const node = openDocument.node(id);
  return node && nodeAbsoluteBox(node, openDocument.nodes);
}

/**
 * Gives a node its size. One that grows keeps clear of its neighbours, and the view follows it past its edge: a grid that
 * unfolds, or a result that came in another shape.
 */
function resize(id: string, sizing: Size, { isAwaited, isGrid }: { isAwaited: boolean; isGrid: boolean }) {
  const before = placeOf(id);
  // A result comes unasked: the canvas must not move under a pressed button, nor to a node that the user has left.
  const isWatched = isAwaited && before && isInView(before) && !document.body.matches(':active');
  patchNode(id, { sizing, recordHistory: false });
  if (!before || (sizing.width <= before.width && sizing.height <= before.height)) return;
  if (!isGrid) moveClear(id, before);
  const grown = placeOf(id);
  const groupId = openDocument.node(id)?.parentId;
  const hasMoved = grown && (grown.x !== before.x || grown.y !== before.y);
  if (groupId && hasMoved) openDocument.setNodes(nodes => growToHoldMembers(nodes, groupId));
  if (grown && (isWatched || isGrid)) revealRect(grown);
}

/** Gives a node the shape of its medium, or of its grid of pictures. That is no undo step. */
export function useMediaSizing(id: string, data: CanvasNodeData, size: Size) {
  const [pixels, setPixels] = useState<Size>();
  const { width, height } = correctedNodeSize(data, size, pixels) ?? {};
  const isGrid = isGridOpen(data);
  const wasAwaited = useRef(isJustMade(id));
  useEffect(() => {
    if (data.status === 'loading') wasAwaited.current = true;
  }, [data.status]);
  useEffect(() => {
    if (!width || !height) return;
    resize(id, { width, height }, { isAwaited: wasAwaited.current, isGrid });
    wasAwaited.current = false;
  }, [id, width, height, isGrid]);

  const handleMediaLoad: MediaLoadHandler = ({ currentTarget }) => {
    const loaded = pixelsOf(currentTarget);
    if (!loaded.width || !loaded.height) return;
    if (loaded.width !== pixels?.width || loaded.height !== pixels.height) setPixels(loaded);
  };
  return { pixels, handleMediaLoad };
}
