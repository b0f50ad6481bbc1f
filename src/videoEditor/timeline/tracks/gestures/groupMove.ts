import { type ElementRef, elementEnd } from '../../../model/elements';
import { generateUUID } from '../../../model/ids';
import { clamp } from '../../../model/numbers';
import type { MediaTime } from '../../../model/time';
import {
  type ElementWithTrack,
  listTracks,
  type SceneTracks,
  type TimelineTrack,
} from '../../../model/tracks';
import { resolveElementRefs } from '../../edits/elementRefs';
import type { ElementMove, TrackToCreate } from '../../edits/moveElements';
import { trackHasRoom } from '../../placement/room';
import type { TargetRow } from '../../view/rows';
import type { DropTarget } from './dropTarget';

export interface MoveGroupMember extends ElementWithTrack {
  /** From the anchor's start to its own. */
  timeOffset: MediaTime;
  displayIndex: number;
  /** The id of its track, should it need a new one. */
  newTrackId: string;
}

export interface MoveGroup {
  /** The element that was pressed. */
  anchor: MoveGroupMember;
  /** From the top down; the anchor is the first of its track. */
  members: MoveGroupMember[];
  ids: ReadonlySet<string>;
  /** With the anchor here, the earliest member starts at zero. */
  earliestStart: MediaTime;
}

export interface GroupMoveResult {
  anchorStartTime: MediaTime;
  moves: ElementMove[];
  createTracks: TrackToCreate[];
  rowsByElementId: ReadonlyMap<string, TargetRow>;
}

/** Clips of locked tracks stay behind. */
export function buildMoveGroup({
  tracks,
  anchorRef,
  selectedElements,
}: {
  tracks: SceneTracks;
  anchorRef: ElementRef;
  selectedElements: readonly ElementRef[];
}): MoveGroup | null {
  const found = resolveElementRefs({ tracks, elements: [anchorRef, ...selectedElements] }).filter(
    ({ track }) => !track.locked,
  );
  const indexes = new Map(listTracks({ tracks }).map((track, index) => [track, index]));
  const members = found.map(member => ({
    ...member,
    timeOffset: member.element.startTime - (found[0]?.element.startTime ?? 0),
    displayIndex: indexes.get(member.track) ?? 0,
    newTrackId: generateUUID(),
  }));
  const [anchor] = members;
  if (anchor?.elementId !== anchorRef.elementId) return null;
  return {
    anchor,
    members: members.sort((a, b) => a.displayIndex - b.displayIndex),
    ids: new Set(members.map(({ elementId }) => elementId)),
    earliestStart: members.reduce((floor, { timeOffset }) => Math.max(floor, -timeOffset), 0),
  };
}

interface MoveRequest {
  group: MoveGroup;
  tracks: SceneTracks;
  dropTarget: DropTarget;
  mainTrackMagnet: boolean;
}

interface Assignment {
  member: MoveGroupMember;
  track: TimelineTrack;
  trackIndex: number;
}

/** Every member gets a track of its own, and they keep their order from top to bottom. */
function assignTargetTracks({ group: { members, anchor }, tracks, dropTarget }: MoveRequest) {
  const list = listTracks({ tracks });
  function walk(walkers: MoveGroupMember[], step: 1 | -1): Assignment[] | null {
    const assignments: Assignment[] = [];
    for (let trackIndex = dropTarget.trackIndex; ; trackIndex += step) {
      const [member, track] = [walkers[assignments.length], list[trackIndex]];
      if (!member) return assignments;
      if (!track) return null;
      if (track.type === member.track.type && !track.locked) assignments.push({ member, track, trackIndex });
    }
  }
  const position = members.indexOf(anchor);
  const upwards = walk(members.slice(0, position + 1).reverse(), -1);
  const downwards = walk(members.slice(position), 1);
  return upwards && downwards && [...upwards.slice(1).reverse(), ...downwards];
}

const moveOf = (member: MoveGroupMember, targetTrackId: string, anchorStartTime: MediaTime): ElementMove => ({
  elementId: member.elementId,
  sourceTrackId: member.trackId,
  targetTrackId,
  newStartTime: anchorStartTime + member.timeOffset,
});

function planGroupMoveToTrack(request: MoveRequest): GroupMoveResult | null {
  const { group, tracks, dropTarget, mainTrackMagnet } = request;
  const assignments = assignTargetTracks(request);
  if (!assignments) return null;
  const staying = ({ elements }: TimelineTrack) => elements.filter(({ id }) => !group.ids.has(id));

  let start = Math.max(dropTarget.xPosition, group.earliestStart);
  const onMain = assignments.find(({ track }) => track === tracks.main)?.member;
  // A move never leaves a gap at the head of the main track.
  if (onMain && staying(tracks.main).every(({ startTime }) => start + onMain.timeOffset <= startTime))
    start = Math.max(group.earliestStart, -onMain.timeOffset);
  // The seam at a clip's own end is the place that it has.
  const { element } = group.anchor;
  if (
    mainTrackMagnet &&
    onMain === group.anchor &&
    onMain.track === tracks.main &&
    start === elementEnd(element)
  )
    start = element.startTime;

  const fits = ({ member, track }: Assignment) =>
    (mainTrackMagnet && track === tracks.main) ||
    trackHasRoom({
      track: { elements: staying(track) },
      timeSpans: [{ startTime: start + member.timeOffset, duration: member.element.duration }],
    });
  if (!assignments.every(fits)) return null;
  return {
    anchorStartTime: start,
    moves: assignments.map(({ member, track }) => moveOf(member, track.id, start)),
    createTracks: [],
    rowsByElementId: new Map(
      assignments.map(({ member, trackIndex }) => [member.elementId, { kind: 'track', trackIndex }]),
    ),
  };
}

function planGroupMoveToNewTracks({ group, tracks, dropTarget }: MoveRequest): GroupMoveResult | null {
  const { members, anchor } = group;
  const isSound = anchor.track.type === 'audio';
  if (members.some(({ track }) => (track.type === 'audio') !== isSound)) return null;
  const start = Math.max(dropTarget.xPosition, group.earliestStart);
  const mainIndex = tracks.overlay.length;
  const wanted = dropTarget.trackIndex - members.indexOf(anchor);
  const base = isSound
    ? clamp(wanted, mainIndex + 1, mainIndex + 1 + tracks.audio.length)
    : clamp(wanted, 0, mainIndex);
  return {
    anchorStartTime: start,
    moves: members.map(member => moveOf(member, member.newTrackId, start)),
    createTracks: members.map(({ newTrackId, track }, i) => ({
      id: newTrackId,
      type: track.type,
      index: base + i,
    })),
    rowsByElementId: new Map(
      members.map(({ elementId }, i) => [elementId, { kind: 'newTrack', insertIndex: base + i }]),
    ),
  };
}

/** Onto the hovered track and those around it, else onto new ones. Null where sound and pictures would both need new tracks. */
export function resolveGroupMove(request: MoveRequest): GroupMoveResult | null {
  return (
    (request.dropTarget.isNewTrack ? null : planGroupMoveToTrack(request)) ??
    planGroupMoveToNewTracks(request)
  );
}
