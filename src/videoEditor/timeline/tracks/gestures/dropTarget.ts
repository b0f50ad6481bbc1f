/*
 * Turns a point in the timeline's content into the place where a drop would land, without changing
 * the cut. For an element, a clip under the point that accepts it comes first; otherwise the
 * hovered row and the half of it under the point become a preference, and the placement rules
 * choose an existing track or a new one. A transition takes a separate path, which answers only
 * with a seam near the point on an unlocked video track, or with null.
 */
import { type ElementRef, type ElementType, elementEnd } from '../../../model/elements';
import type { MediaTime } from '../../../model/time';
import type { SceneTracks } from '../../../model/tracks';
import { resolveTrackPlacement, type VerticalDragDirection } from '../../placement/placement';
import { findSeamNearTime, SEAM_HIT_RADIUS_PX, type SeamRef } from '../../transitions/seams';
import { getTrackHeight, type Row, rowAtY, type TargetRow } from '../../view/rows';
import { pixelsToTime } from '../../view/scale';

export interface DropTarget {
  /** A display index; for a new track, the one that it will have. */
  trackIndex: number;
  isNewTrack: boolean;
  /** The start time. */
  xPosition: MediaTime;
  /** The element that takes what is dropped. */
  targetElement?: ElementRef;
  isMainTrackSeam?: boolean;
  targetSeam?: SeamRef & { trackId: string };
}

export const rowOfTarget = ({ isNewTrack, trackIndex }: DropTarget): TargetRow =>
  isNewTrack ? { kind: 'newTrack', insertIndex: trackIndex } : { kind: 'track', trackIndex };

interface Hover {
  rows: readonly Row[];
  /** A point of the content. */
  point: { x: number; y: number };
  zoomLevel: number;
}

interface DropRequest extends Hover {
  tracks: SceneTracks;
  elementType: ElementType;
  elementDuration: MediaTime;
  startTime: MediaTime;
  mainTrackMagnet: boolean;
  verticalDragDirection?: VerticalDragDirection;
  targetElementTypes?: readonly ElementType[];
}

export function computeDropTarget(request: DropRequest): DropTarget {
  const { rows, point, tracks, elementType, startTime, mainTrackMagnet } = request;
  const hit = rowAtY(rows, point.y);
  // A locked row yields no target element, yet it still goes on to placement as the preferred
  // index.
  if (hit && request.targetElementTypes && !hit.row.track.locked) {
    const time = pixelsToTime(point.x, request.zoomLevel);
    // The end is exclusive: at 4 s, between clips at 0-4 and 4-6, the second one is found.
    const element = hit.row.track.elements.find(each => each.startTime <= time && time < elementEnd(each));
    if (element && request.targetElementTypes.includes(element.type)) {
      const targetElement = { trackId: hit.row.track.id, elementId: element.id };
      return { trackIndex: hit.trackIndex, isNewTrack: false, xPosition: startTime, targetElement };
    }
  }
  // This is -1 once the point is below the top of the last row. With tops at 0 and 60 and a gap
  // before the second row, a point in the gap gives 1 and counts as above that row.
  const next = rows.findIndex(({ top }) => point.y < top);
  const isAbove = hit ? point.y < hit.row.top + getTrackHeight(hit.row.track.type) / 2 : next >= 0;
  const placement = resolveTrackPlacement({
    tracks,
    elementType,
    mainTrackMagnet,
    timeSpans: [{ startTime, duration: request.elementDuration }],
    strategy: {
      type: 'preferIndex',
      trackIndex: hit?.trackIndex ?? (isAbove ? next : rows.length - 1),
      hoverDirection: isAbove ? 'above' : 'below',
      verticalDragDirection: hit && request.verticalDragDirection,
      createNewTrackOnly: !hit,
    },
  });
  if (placement?.kind !== 'existingTrack')
    return { trackIndex: placement?.insertIndex ?? 0, isNewTrack: true, xPosition: startTime };
  // The default replaces only an undefined start, so an adjusted start of 0 stands.
  const { trackIndex, adjustedStartTime = startTime, isMainTrackSeam } = placement;
  return { trackIndex, isNewTrack: false, xPosition: adjustedStartTime, isMainTrackSeam };
}

/** The seam on which a transition would land. */
export function computeSeamDropTarget({ rows, point, zoomLevel }: Hover): DropTarget | null {
  const hit = rowAtY(rows, point.y);
  if (hit?.row.track.type !== 'video' || hit.row.track.locked) return null;
  const { track } = hit.row;
  // Converting the radius at the current zoom keeps the hit area equally wide on screen.
  const tolerance = pixelsToTime(SEAM_HIT_RADIUS_PX, zoomLevel);
  const seam = findSeamNearTime({ track, time: pixelsToTime(point.x, zoomLevel), tolerance });
  if (!seam) return null;
  const { seamTime, ...between } = seam;
  const targetSeam = { trackId: track.id, ...between };
  return { trackIndex: hit.trackIndex, isNewTrack: false, xPosition: seamTime, targetSeam };
}
