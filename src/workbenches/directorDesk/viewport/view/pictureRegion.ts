import { useThree } from '@react-three/fiber';
import { useMemo } from 'react';
import type { PerspectiveCamera } from 'three';
import { useDirectorStore } from '../../store/director';
import { type AspectFrameRect, computePictureRegion, type ViewportInsets } from '../aspectFrame';

export interface FreeSpace {
  bottomReserve: number;
  insets: ViewportInsets;
}

/** The part of the viewport that a picture shows. */
export function usePictureRegion({ bottomReserve, insets }: FreeSpace): AspectFrameRect {
  const { width, height } = useThree(state => state.size);
  const aspectRatio = useDirectorStore(desk => desk.viewportAspectRatio);
  return useMemo(
    () => computePictureRegion(aspectRatio, width, height, bottomReserve, insets),
    [aspectRatio, width, height, bottomReserve, insets],
  );
}

/**
 * Fits the camera's angle and centre to the region, and shows the scene around it on the rest of the screen. So a
 * picture doesn't depend on the size of the window.
 */
export function projectOnto(
  camera: PerspectiveCamera,
  region: AspectFrameRect,
  size: { width: number; height: number },
): void {
  const { left, top, width, height } = region;
  camera.setViewOffset(width, height, -left, -top, size.width, size.height);
}
