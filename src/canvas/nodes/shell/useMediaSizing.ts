import { useEffect, useState } from 'react';
import type { CanvasNodeData, Size } from '@/canvas/model/records';
import { sendWindowEvent } from '@/common/windowEvents';
import type { MediaLoadHandler } from '../body/NodeMediaContent';
import { correctedNodeSize } from './nodeSizing';

function pixelsOf(element: HTMLImageElement | HTMLVideoElement): Size {
  return element instanceof HTMLImageElement
    ? { width: element.naturalWidth, height: element.naturalHeight }
    : { width: element.videoWidth, height: element.videoHeight };
}

/** Gives a node the shape of its medium, or of its grid of pictures. That is no undo step. */
export function useMediaSizing(id: string, data: CanvasNodeData, size: Size) {
  const [pixels, setPixels] = useState<Size>();
  const { width, height } = correctedNodeSize(data, size, pixels) ?? {};
  useEffect(() => {
    if (width && height)
      sendWindowEvent('orvex_node_update', { id, sizing: { width, height }, recordHistory: false });
  }, [id, width, height]);

  const handleMediaLoad: MediaLoadHandler = ({ currentTarget }) => {
    const loaded = pixelsOf(currentTarget);
    if (!loaded.width || !loaded.height) return;
    if (loaded.width !== pixels?.width || loaded.height !== pixels.height) setPixels(loaded);
  };
  return { pixels, handleMediaLoad };
}
