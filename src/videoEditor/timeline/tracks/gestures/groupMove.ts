import type { ElementRef, TimelineElement } from '../../../model/elements';
import { generateUUID } from '../../../model/ids';
import { clamp } from '../../../model/numbers';
import type { MediaTime } from '../../../model/time';
import {
  type ElementWithTrack,
  listTracks,
  mapTracks,
  type SceneTracks,
  type TimelineTrack,
} from '../../../model/tracks';
import { removeElements, resolveElementRefs } from '../../edits/elementRefs';
import type { ElementMove, TrackToCreate } from '../../edits/moveElements';
import { nearestMainTrackSeam } from '../../placement/mainTrack';
import { trackHasRoom } from '../../placement/room';
import type { TargetRow } from '../../view/rows';
import type { DropTarget } from './dropTarget';

export interface MoveGroupMember extends ElementWithTrack {
  /** From the anchor's start to its own. */
  timeOffset: MediaTime;
  displayIndex: number;
}

export interface MoveGroup {
  /** The element that was pressed. */
  anchor: MoveGroupMember;
  /** From the top down; the anchor is the first of its track. */
  members: MoveGroupMember[];
  ids: ReadonlySet<string>;
  /** From the top down, the tracks of the members, each with the id of the new one that they may need. */
  newTrackIds: ReadonlyMap<TimelineTrack, string>;
  /** With the anchor here, the earliest member starts at zero. */
  earliestStart: MediaTime;
}

export interface GroupMoveResult {
  anchorStartTime: MediaTime;
  /** Where shots join the packed film. */
  seam?: MediaTime;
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
  const found = resolveElementRefs(tracks, [anchorRef, ...selectedElements]).filter(
    ({ track }) => !track.locked,
  );
  const indexes = new Map(listTracks(tracks).map((track, index) => [track, index]));
  const members = found.map(member => ({
    ...member,
    timeOffset: member.element.startTime - (found[0]?.element.startTime ?? 0),
    displayIndex: indexes.get(member.track) ?? 0,
  }));
  const [anchor] = members;
  if (anchor?.elementId !== anchorRef.elementId) return null;
  members.sort((a, b) => a.displayIndex - b.displayIndex);
  return {
    anchor,
    members,
    newTrackIds: new Map(members.map(({ track }) => [track, generateUUID()])),
    ids: new Set(members.map(({ elementId }) => elementId)),
    earliestStart: Math.max(0, ...members.map(({ timeOffset }) => -timeOffset)),
  };
}

/** What the group may run into. All that lies beside packed shots moves with them, and finds room then. */
export function listObstacles({
  group,
  tracks,
  mainTrackMagnet,
}: Omit<MoveRequest, 'dropTarget'>): SceneTracks {
  const comesWithShots =
    mainTrackMagnet && group.anchor.track !== tracks.main && group.newTrackIds.has(tracks.main);
  return comesWithShots
    ? mapTracks(tracks, track => ({ ...track, elements: [] }))
    : removeElements(tracks, group.members);
}

interface MoveRequest {
  group: MoveGroup;
  tracks: SceneTracks;
  /** Its place is where the pointer holds the anchor. */
  dropTarget: DropTarget;
  mainTrackMagnet: boolean;
}

/** From the top down, the tracks whose members may go to others. Shots leave a packed film only in the hand. */
const listSources = ({ group: { anchor, newTrackIds }, tracks, mainTrackMagnet }: MoveRequest) =>
  [...newTrackIds.keys()].filter(
    track => track === anchor.track || track !== tracks.main || !mainTrackMagnet,
  );

/** Where the members of each track go: together, and below those that lay above them. While the anchor stays, all do. */
function assignTargetTracks(request: MoveRequest) {
  const { group, tracks, dropTarget } = request;
  const { track: anchorTrack } = group.anchor;
  const list = listTracks(tracks);
  const sources = listSources(request);
  if (list[dropTarget.trackIndex] === anchorTrack) return new Map<TimelineTrack, TimelineTrack>();
  function walk(walkers: TimelineTrack[], step: 1 | -1) {
    const targets: [TimelineTrack, TimelineTrack][] = [];
    for (let index = dropTarget.trackIndex; ; index += step) {
      const [source, track] = [walkers[targets.length], list[index]];
      if (!source) return targets;
      if (!track) return null;
      if (track.type === source.type && !track.locked) targets.push([source, track]);
    }
  }
  const position = sources.indexOf(anchorTrack);
  const upwards = walk(sources.slice(0, position + 1).reverse(), -1);
  const downwards = walk(sources.slice(position), 1);
  return upwards && downwards && new Map([...upwards, ...downwards]);
}

const moveOf = (member: MoveGroupMember, targetTrackId: string, anchorStartTime: MediaTime): ElementMove => ({
  elementId: member.elementId,
  sourceTrackId: member.trackId,
  targetTrackId,
  // A title that begins before its shot has no room to do so at the head of the film.
  newStartTime: Math.max(0, anchorStartTime + member.timeOffset),
});

/**
 * Where shots join the packed film, and the anchor with them. The shot in the hand, or under the title in the hand, finds
 * the seam. The first one goes there, with the others behind it.
 */
function joinFilm({ group, tracks, dropTarget, mainTrackMagnet }: MoveRequest, members: MoveGroupMember[]) {
  const shots = members.toSorted((a, b) => a.timeOffset - b.timeOffset);
  const [first] = shots;
  if (!first || !mainTrackMagnet) return undefined;
  const held = shots.findLast(({ timeOffset }) => timeOffset <= 0) ?? first;
  const place = shots
    .slice(0, shots.indexOf(held))
    .reduce((time, { element }) => time - element.duration, dropTarget.xPosition + held.timeOffset);
  let seam = nearestMainTrackSeam(tracks.main, place, group.ids);
  // Between the same clips as before, it has its place.
  const before = first.element.startTime;
  const [from, to] = [Math.min(seam, before), Math.max(seam, before)];
  const isBetween = ({ id, startTime }: TimelineElement) =>
    !group.ids.has(id) && startTime >= from && startTime < to;
  if (first.track === tracks.main && !tracks.main.elements.some(isBetween)) seam = before;
  return { seam, start: seam - first.timeOffset };
}

function planGroupMoveToTrack(request: MoveRequest): GroupMoveResult | null {
  const { group, tracks, dropTarget } = request;
  const { members, ids, earliestStart } = group;
  const targets = assignTargetTracks(request);
  if (!targets) return null;
  const targetOf = (track: TimelineTrack) => targets.get(track) ?? track;
  const staying = ({ elements }: TimelineTrack) => elements.filter(({ id }) => !ids.has(id));

  const shots = members.filter(({ track }) => targetOf(track) === tracks.main);
  const film = joinFilm(request, shots);
  let start = film?.start ?? Math.max(dropTarget.xPosition, earliestStart);
  // A move never leaves a gap at the head of the main track.
  const toFirst = Math.min(...shots.map(({ timeOffset }) => timeOffset));
  if (
    !film &&
    shots.length > 0 &&
    staying(tracks.main).every(({ startTime }) => start + toFirst <= startTime)
  )
    start = Math.max(earliestStart, -toFirst);

  const hasRoom = (source: TimelineTrack) =>
    trackHasRoom({
      track: { elements: staying(targetOf(source)) },
      timeSpans: members
        .filter(({ track }) => track === source)
        .map(({ element, timeOffset }) => ({ startTime: start + timeOffset, duration: element.duration })),
    });
  // With packed shots that change places or join them, all that lies beside them moves too, and finds room then.
  const isMoving =
    start !== group.anchor.element.startTime || shots.some(({ track }) => track !== tracks.main);
  const isPushing = film && isMoving;
  if (!isPushing && ![...group.newTrackIds.keys()].every(hasRoom)) return null;
  const list = listTracks(tracks);
  return {
    anchorStartTime: start,
    seam: film?.seam,
    moves: members.map(member => moveOf(member, targetOf(member.track).id, start)),
    createTracks: [],
    rowsByElementId: new Map(
      members.map(member => [
        member.elementId,
        { kind: 'track', trackIndex: list.indexOf(targetOf(member.track)) },
      ]),
    ),
  };
}

function planGroupMoveToNewTracks(request: MoveRequest): GroupMoveResult | null {
  const { group, tracks, dropTarget } = request;
  const { members, anchor, newTrackIds } = group;
  const sources = listSources(request);
  const isSound = anchor.track.type === 'audio';
  if (sources.some(({ type }) => (type === 'audio') !== isSound)) return null;
  const shots = members.filter(({ track }) => track === tracks.main && track !== anchor.track);
  const film = joinFilm(request, shots);
  const start = film?.start ?? Math.max(dropTarget.xPosition, group.earliestStart);
  const mainIndex = tracks.overlay.length;
  const wanted = dropTarget.trackIndex - sources.indexOf(anchor.track);
  const base = isSound
    ? clamp(wanted, mainIndex + 1, mainIndex + 1 + tracks.audio.length)
    : clamp(wanted, 0, mainIndex);
  const created = new Map(
    sources.map((track, i) => [
      track,
      { id: newTrackIds.get(track) ?? '', type: track.type, index: base + i },
    ]),
  );
  return {
    anchorStartTime: start,
    seam: film?.seam,
    moves: members.map(member => moveOf(member, created.get(member.track)?.id ?? member.trackId, start)),
    createTracks: [...created.values()],
    rowsByElementId: new Map(
      members.map(({ elementId, track, displayIndex }) => {
        const insertIndex = created.get(track)?.index;
        return [
          elementId,
          insertIndex === undefined
            ? { kind: 'track', trackIndex: displayIndex }
            : { kind: 'newTrack', insertIndex },
        ];
      }),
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

/** Whether all of a track only gets a new one in its place, as a sound does that is let go over the film. */
export function isInPlaceOfOwnTrack(
  { anchor: { track, displayIndex }, ids }: MoveGroup,
  { createTracks: [created, ...others] }: GroupMoveResult,
  { main }: SceneTracks,
): boolean {
  const isBeside = created?.index === displayIndex || created?.index === displayIndex + 1;
  // The main track stays when it is empty.
  const isLeftEmpty = track !== main && track.elements.every(({ id }) => ids.has(id));
  return isBeside && isLeftEmpty && others.length === 0;
}
