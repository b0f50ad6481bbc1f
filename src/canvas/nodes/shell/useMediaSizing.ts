import { useEffect, useRef, useState } from 'react';
import { hasMadeMedia } from '@/canvas/model/nodeContent';
import type { CanvasNodeData, Size } from '@/canvas/model/records';
import { takeShape } from '@/canvas/view/results/takeShape';
import { isGridOpen } from '../body/bodyRules';
import type { MediaLoadHandler } from '../body/NodeMediaContent';
import { isJustMade } from './isJustMade';
import { correctedNodeSize } from './nodeSizing';

function pixelsOf(element: HTMLImageElement | HTMLVideoElement): Size {
  return element instanceof HTMLImageElement
    ? { width: element.naturalWidth, height: element.naturalHeight }
    : { width: element.videoWidth, height: element.videoHeight };
}

/** Gives a node the shape of its medium, also of one that is still being made, or of its grid of pictures. */
export function useMediaSizing(id: string, data: CanvasNodeData, size: Size) {
  const [pixels, setPixels] = useState<Size>();
  const { width, height } = correctedNodeSize(data, size, pixels) ?? {};
  const isGrid = isGridOpen(data);
  const isLoading = data.status === 'loading';
  const isEmpty = !hasMadeMedia(data);
  const wasAwaited = useRef(isJustMade(id));
  useEffect(() => {
    if (isLoading) wasAwaited.current = true;
  }, [isLoading]);
  useEffect(() => {
    if (isEmpty) setPixels(undefined);
  }, [isEmpty]);
  useEffect(() => {
    if (!width || !height) return;
    takeShape(id, { width, height }, { isAwaited: wasAwaited.current, isGrid });
    wasAwaited.current = isLoading;
  }, [id, width, height, isGrid, isLoading]);

  const handleMediaLoad: MediaLoadHandler = ({ currentTarget }) => {
    const loaded = pixelsOf(currentTarget);
    if (!loaded.width || !loaded.height) return;
    if (loaded.width !== pixels?.width || loaded.height !== pixels.height) setPixels(loaded);
  };
  return { pixels, handleMediaLoad };
}
