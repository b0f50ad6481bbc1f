import { sendWindowEvent } from '@/common/windowEvents';
import type { Box } from '../geometry';
import type { Point } from '../records';
import { type PlacementRequest, placeNearAnchor } from './placeNearAnchor';

/** Pans the canvas until this part of it is visible. */
export function revealRect({ x, y, width, height }: Box): void {
  sendWindowEvent('orvex_reveal_rect', { x, y, width, height });
}

/** A free place for new nodes, shown to the user when it lies off screen. */
export function placeInView(request: PlacementRequest): Point {
  const { position, reveal } = placeNearAnchor(request);
  if (reveal) revealRect({ ...request.block, ...position });
  return position;
}
