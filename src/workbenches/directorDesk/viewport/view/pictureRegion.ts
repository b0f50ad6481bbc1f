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
 * Gives the region the camera's angle and its middle, and goes on with the scene around it: so a picture is the same
 * whatever else is on the screen.
 */
export function projectOnto(
  camera: PerspectiveCamera,
  region: AspectFrameRect,
  size: { width: number; height: number },
): void {
  const { left, top, width, height } = region;
  camera.setViewOffset(width, height, -left, -top, size.width, size.height);
}
