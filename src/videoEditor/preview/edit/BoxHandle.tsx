import type { ElementBounds } from '../../geometry/elementBounds';
import type { Point } from '../../geometry/points';
import { cornerCursor } from '../handles/handleCursors';
import { CornerHandle, EdgeHandle, type Pressable } from '../handles/handles';
import { CORNERS, type Corner, EDGES, type Edge, mirroredLike } from './boundsFrame';

interface BoxHandleProps extends Pressable {
  place: Edge | Corner;
  /** What a drag does, for its label. */
  verb: string;
  bounds: ElementBounds;
  screenOf(place: Point): Point;
}

const isEdge = (place: Edge | Corner): place is Edge => place in EDGES;

/** A handle on an edge or a corner of an element's box, or of a part of that. */
export function BoxHandle({ place, verb, bounds, screenOf, onPointerDown }: BoxHandleProps) {
  const { label, ...at } = { ...EDGES, ...CORNERS }[place];
  const handle = { label: verb + label, screen: screenOf(at), onPointerDown };
  return isEdge(place) ? (
    <EdgeHandle {...handle} edge={place} rotation={bounds.rotation} />
  ) : (
    <CornerHandle {...handle} cursor={cornerCursor(mirroredLike(bounds, at), bounds.rotation)} />
  );
}
