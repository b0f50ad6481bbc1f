import { listAnimatedPropertyRows } from '../../animation/readKeyframes';
import { clamp } from '../../model/numbers';
import { listTracks, type SceneTracks, type TimelineTrack, type TrackType } from '../../model/tracks';

export const RULER_HEIGHT = 22;
export const BOOKMARK_STRIP_HEIGHT = 14;
export const HEADER_HEIGHT = RULER_HEIGHT + BOOKMARK_STRIP_HEIGHT;
/** Free space over the first row: a clip that is dropped there opens a track on top. */
export const TRACKS_TOP_OFFSET = 18;
export const TRACK_GAP_PX = 4;
export const KEYFRAME_LANE_HEIGHT_PX = 20;

const TRACK_HEIGHTS: Record<TrackType, number> = { video: 58, audio: 48, text: 28, graphic: 28, effect: 28 };

export const getTrackHeight = (type: TrackType) => TRACK_HEIGHTS[type];

/** A track's place on screen. Its index in the list of rows is the track's display index. */
export interface Row {
  track: TimelineTrack;
  /** From the top of the first row. */
  top: number;
  /** The height with the row's lanes. */
  height: number;
  /** The property path of each keyframe lane. All unfolded elements of the track share these. */
  lanes: string[];
}

export type TargetRow = { kind: 'track'; trackIndex: number } | { kind: 'newTrack'; insertIndex: number };

export function layoutRows(tracks: SceneTracks, expandedIds: ReadonlySet<string> = new Set()): Row[] {
  let top = 0;
  return listTracks(tracks).map(track => {
    const expanded = expandedIds.size > 0 ? track.elements.filter(({ id }) => expandedIds.has(id)) : [];
    const properties = expanded.flatMap(({ animations }) => listAnimatedPropertyRows({ animations }));
    const lanes = [...new Set(properties.map(({ propertyPath }) => propertyPath))];
    const height = getTrackHeight(track.type) + lanes.length * KEYFRAME_LANE_HEIGHT_PX;
    const row = { track, top, height, lanes };
    top += height + TRACK_GAP_PX;
    return row;
  });
}

/**
 * Leaves room where a row has gone, so that the others stand where they did before: `tops` has their places by track. A row
 * that has opened takes it: none under them is pushed down for it, unless the one that is pointed at would have to give way.
 */
export function keepPlaces(
  rows: readonly Row[],
  tops: ReadonlyMap<string, number>,
  pointedId?: string,
): Row[] {
  const rooms = rows.map(({ track, top }) => (tops.get(track.id) ?? Number.POSITIVE_INFINITY) - top);
  const pointed = rows.findIndex(({ track }) => track.id === pointedId);
  let room = 0;
  return rows.map((row, index) => {
    const free = Math.min(...rooms.slice(index, index <= pointed ? pointed + 1 : undefined));
    if (Number.isFinite(free)) room = Math.max(room, free);
    return { ...row, top: row.top + room };
  });
}

export function tracksContentHeight(rows: readonly Row[]): number {
  const last = rows.at(-1);
  return last ? last.top + last.height : 0;
}

export function trackRowTop(rows: readonly Row[], index: number): number {
  return rows[index]?.top ?? tracksContentHeight(rows) + TRACK_GAP_PX;
}

/** A gap belongs to the nearer row. Null over the first row, under the last, and in the room that one has left. */
export function rowAtY(rows: readonly Row[], y: number): { row: Row; trackIndex: number } | null {
  const trackIndex = rows.findIndex(({ top, height }) => y < top + height + TRACK_GAP_PX / 2);
  const row = rows[trackIndex];
  return row && y >= Math.max(0, row.top - TRACK_GAP_PX / 2) ? { row, trackIndex } : null;
}

/** The middle of the gap over a row, or of the room that another has left there. */
export function newRowCenter(rows: readonly Row[], index: number): number {
  const over = rows[index - 1];
  return ((over ? over.top + over.height : -TRACK_GAP_PX) + trackRowTop(rows, index)) / 2;
}

/** A block on its way to a new track straddles the gap where that will open. */
export function targetRowTop(rows: readonly Row[], target: TargetRow, rowHeight: number): number {
  if (target.kind === 'track') return trackRowTop(rows, target.trackIndex);
  const index = clamp(target.insertIndex, 0, rows.length);
  return Math.max(-TRACKS_TOP_OFFSET, newRowCenter(rows, index) - rowHeight / 2);
}
