import type { CanvasSize } from '../../model/project';
import type { LayerTransform } from '../compositor/records';
import { type ImageNode, type RenderNode, TransitionNode, type VideoNode, type Wipe } from '../tree/nodes';
import { placeVisual } from './visualLayer';

/** How a clip gives way where the other one of its dissolve doesn't cover it. */
export interface Uncovered {
  /** The clip's opacity outside the area that the other one covers. */
  opacity: number;
  coveredArea: Wipe;
  /** The clip once more, over itself, so that it is whole again in that area. */
  restoringOpacity: number;
}

const overhang = 1;

function areaOf({ centerX, centerY, width, height, rotationDegrees }: LayerTransform): Wipe['rect'] | null {
  if (rotationDegrees % 180 !== 0) return null;
  const [x, y] = [Math.round(centerX - width / 2), Math.round(centerY - height / 2)];
  return { x, y, width: Math.round(centerX + width / 2) - x, height: Math.round(centerY + height / 2) - y };
}

const covers = (above: Wipe['rect'], below: Wipe['rect']) =>
  above.x <= below.x + overhang &&
  above.y <= below.y + overhang &&
  above.x + above.width >= below.x + below.width - overhang &&
  above.y + above.height >= below.y + below.height - overhang;

/**
 * In a dissolve the clip below stays whole, and the other one shows through over it. Beside a smaller one it has to
 * fade by itself, or it would jump at the seam. Nothing where the other clip covers this one.
 */
export function findUncovered(
  node: VideoNode | ImageNode,
  siblings: readonly RenderNode[],
  size: CanvasSize,
): Uncovered | undefined {
  for (const { params: transition, resolved } of siblings.filter(other => other instanceof TransitionNode)) {
    if (!resolved?.overlay || resolved.wipe) continue;
    const { params: below } = transition[resolved.phase === 'outgoing' ? 'left' : 'right'];
    if (below.params !== node.params.params || below.timeOffset !== node.params.timeOffset) continue;
    const visual = node.resolved;
    const above = areaOf(placeVisual(resolved.overlay, size));
    const own = visual && areaOf(placeVisual({ params: node.params, visual }, size));
    if (!above || !own || covers(above, own)) return undefined;
    const { opacityMultiplier: share } = resolved.overlay;
    return {
      opacity: 1 - share,
      coveredArea: { rect: above, inverted: false },
      restoringOpacity: share / (1 - visual.opacity * (1 - share)),
    };
  }
  return undefined;
}
