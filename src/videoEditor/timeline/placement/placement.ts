import { isCaption } from '../../model/captions';
import type { ElementType, TimelineElement } from '../../model/elements';
import { generateUUID } from '../../model/ids';
import type { MediaTime } from '../../model/time';
import {
  createTrack,
  listTracks,
  type SceneTracks,
  type TimelineTrack,
  TRACK_TYPE_BY_ELEMENT_TYPE,
  type TrackState,
  type TrackType,
  updateTrackInTracks,
} from '../../model/tracks';
import { nearestMainTrackSeam } from './mainTrack';
import { type TimeSpan, trackHasRoom } from './room';
import { defaultTrackSlot, type InsertPosition, insertTrack, resolveNewTrackSlot } from './trackSlots';

export type VerticalDragDirection = 'up' | 'down';

interface PreferIndex {
  type: 'preferIndex';
  trackIndex: number;
  hoverDirection: InsertPosition;
  verticalDragDirection?: VerticalDragDirection | null;
  createNewTrackOnly?: boolean;
}

export type PlacementStrategy =
  | { type: 'explicit'; trackId: string }
  | { type: 'firstAvailable' }
  | PreferIndex
  /** Without `muted`, it makes no difference. */
  | { type: 'aboveSource'; sourceTrackIndex: number; sourceState?: TrackState }
  | { type: 'alwaysNew'; position: 'highest' };

/** Indexes are display indexes. */
export type PlacementResult =
  | {
      kind: 'existingTrack';
      trackIndex: number;
      /** The caller moves the element's start there. */
      adjustedStartTime?: MediaTime;
      isMainTrackSeam?: boolean;
    }
  | {
      kind: 'newTrack';
      trackType: TrackType;
      trackState?: TrackState;
      insertIndex: number;
      insertPosition: InsertPosition | null;
    };

/** Where a caller wants a new element. */
export type ElementPlacement =
  { mode: 'explicit'; trackId: string } | { mode: 'auto'; trackType?: TrackType; insertIndex?: number };

export function trackTypeForElement(elementType: ElementType): TrackType {
  return TRACK_TYPE_BY_ELEMENT_TYPE[elementType];
}

export function validateElementForTrack({
  element,
  track,
}: {
  element: Pick<TimelineElement, 'type'>;
  track: Pick<TimelineTrack, 'type'>;
}): { isValid: boolean; errorMessage?: string } {
  return trackTypeForElement(element.type) === track.type
    ? { isValid: true }
    : { isValid: false, errorMessage: `${element.type} elements cannot be placed on ${track.type} tracks` };
}

interface Request {
  tracks: SceneTracks;
  trackType: TrackType;
  timeSpans: readonly TimeSpan[];
  /** Captions lie among themselves, so that their tracks can be hidden or cleared. Only the hand puts another text there. */
  isForCaptions?: boolean;
  mainTrackMagnet?: boolean;
}

/** A locked track takes nothing. */
function takesType(track: TimelineTrack | undefined, { trackType }: Request): track is TimelineTrack {
  return track?.type === trackType && !track.locked;
}

function existingTrackPlacement(request: Request, trackIndex: number): PlacementResult | null {
  const track = listTracks(request.tracks)[trackIndex];
  const fits = takesType(track, request) && trackHasRoom({ track, timeSpans: request.timeSpans });
  return fits ? { kind: 'existingTrack', trackIndex } : null;
}

/** With the magnet there is always room on the main track: the later clips make way. */
function placeOnMainTrackWithMagnet(request: Request, trackIndex: number): PlacementResult | null {
  const { main, overlay } = request.tracks;
  const [span] = request.timeSpans;
  if (!request.mainTrackMagnet || trackIndex !== overlay.length || !span || !takesType(main, request))
    return null;
  const adjustedStartTime = nearestMainTrackSeam(main, span.startTime, new Set([span.excludeElementId]));
  return { kind: 'existingTrack', trackIndex, adjustedStartTime, isMainTrackSeam: true };
}

function placeOnTrack(request: Request, trackIndex: number): PlacementResult | null {
  return placeOnMainTrackWithMagnet(request, trackIndex) ?? existingTrackPlacement(request, trackIndex);
}

/** Whether captions and titles stay apart when this comes to a track. */
const keepsApart = ({ elements }: TimelineTrack, { isForCaptions = false }: Request) =>
  elements.some(isCaption) === isForCaptions;

const isOff = (trackType: TrackType, { hidden, muted }: TrackState) =>
  hidden || (trackType === 'audio' && muted);

/**
 * Tries tracks from the top down. With the magnet, films and pictures go to the main track, which keeps their order.
 * A new element must be seen and heard, so hidden and muted tracks don't count.
 */
function placeOnFirstAvailable(
  request: Request,
  isOpen = (track: TimelineTrack) => track === request.tracks.main || !isOff(track.type, track),
): PlacementResult | null {
  const { overlay } = request.tracks;
  const onMain = request.trackType === 'video' ? placeOnMainTrackWithMagnet(request, overlay.length) : null;
  if (onMain) return onMain;
  for (const [trackIndex, track] of listTracks(request.tracks).entries()) {
    if (!isOpen(track) || !keepsApart(track, request)) continue;
    const placement = placeOnTrack(request, trackIndex);
    if (placement) return placement;
  }
  return null;
}

const newTrackAtEdge = ({ tracks, trackType }: Request): PlacementResult => ({
  kind: 'newTrack',
  trackType,
  insertIndex: defaultTrackSlot(tracks, trackType),
  insertPosition: null,
});

/** Over a track of another type the new one opens on the side to which the drag is heading. */
function resolveInsertDirection(
  request: Request,
  { trackIndex, hoverDirection, verticalDragDirection }: PreferIndex,
): InsertPosition {
  if (!verticalDragDirection || listTracks(request.tracks)[trackIndex]?.type === request.trackType)
    return hoverDirection;
  return verticalDragDirection === 'up' ? 'above' : 'below';
}

function placeNearIndex(request: Request, strategy: PreferIndex): PlacementResult {
  const existing = strategy.createNewTrackOnly ? null : placeOnTrack(request, strategy.trackIndex);
  if (existing) return existing;
  const direction = resolveInsertDirection(request, strategy);
  const slot = resolveNewTrackSlot({ ...request, preferredIndex: strategy.trackIndex, direction });
  return { kind: 'newTrack', trackType: request.trackType, ...slot };
}

type PlacementRequest = Omit<Request, 'trackType'> & { strategy: PlacementStrategy } & (
    | { trackType: TrackType; elementType?: ElementType }
    | { trackType?: TrackType; elementType: ElementType }
  );

/** Null only for an explicit track that is missing, locked, of another type or taken there. */
export function resolveTrackPlacement({
  strategy,
  elementType,
  ...given
}: PlacementRequest): PlacementResult | null {
  const trackType = given.trackType ?? (elementType && trackTypeForElement(elementType));
  if (!trackType) return null;
  const request = { ...given, trackType };
  switch (strategy.type) {
    case 'explicit':
      return placeOnTrack(
        request,
        listTracks(request.tracks).findIndex(track => track.id === strategy.trackId),
      );
    case 'firstAvailable':
      return placeOnFirstAvailable(request) ?? newTrackAtEdge(request);
    case 'preferIndex':
      return placeNearIndex(request, strategy);
    case 'aboveSource': {
      const { sourceTrackIndex, sourceState: { hidden, muted } = {} } = strategy;
      const isFromMain = sourceTrackIndex === request.tracks.overlay.length;
      const onSource = existingTrackPlacement(request, sourceTrackIndex);
      const onNewTrack = { ...newTrackAtEdge(request), trackState: { hidden, muted } };
      // What is hidden doesn't come into sight with what lies on another hidden track.
      if (!isFromMain && isOff(trackType, { hidden, muted })) return onSource ?? onNewTrack;
      // A copy is shown and heard like its original.
      const isAlike = (track: TimelineTrack) =>
        keepsApart(track, request) &&
        !track.hidden === !hidden &&
        (muted === undefined || !track.muted === !muted);
      const above = listTracks(request.tracks)[sourceTrackIndex - 1];
      return (
        // Above the film, a shot leaves black where the others end.
        (isFromMain ? onSource : null) ??
        (above && isAlike(above) ? existingTrackPlacement(request, sourceTrackIndex - 1) : null) ??
        placeOnFirstAvailable({ ...request, mainTrackMagnet: false }, isAlike) ??
        onNewTrack
      );
    }
    case 'alwaysNew':
      return newTrackAtEdge(request);
  }
}

export function applyPlacement({
  tracks,
  placementResult,
  elements,
  newTrackInsertIndexOverride,
}: {
  tracks: SceneTracks;
  placementResult: PlacementResult;
  elements: TimelineElement[];
  newTrackInsertIndexOverride?: number;
}): { updatedTracks: SceneTracks; targetTrackId: string } | null {
  if (placementResult.kind === 'newTrack') {
    const { trackType, trackState } = placementResult;
    const track = { ...createTrack({ id: generateUUID(), type: trackType }), ...trackState, elements };
    const insertIndex = newTrackInsertIndexOverride ?? placementResult.insertIndex;
    return { updatedTracks: insertTrack(tracks, track, insertIndex), targetTrackId: track.id };
  }
  const trackId = listTracks(tracks)[placementResult.trackIndex]?.id;
  if (trackId === undefined) return null;
  const update = (track: TimelineTrack) => ({ ...track, elements: [...track.elements, ...elements] });
  return { updatedTracks: updateTrackInTracks(tracks, trackId, update), targetTrackId: trackId };
}
