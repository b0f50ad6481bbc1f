import { TracksCommand, type TracksEdit } from '../../core/commands/TracksCommand';
import { selectOnly } from '../../model/selection';
import type { MediaTime } from '../../model/time';
import { createTrack, listTracks, type SceneTracks, type TrackType } from '../../model/tracks';
import { makeWayForBlock } from '../placement/mainTrack';
import { validateElementForTrack } from '../placement/placement';
import { insertTrack } from '../placement/trackSlots';
import { appendElements, elementsById, makeOwn, removeElements } from './elementRefs';

export interface ElementMove {
  elementId: string;
  sourceTrackId: string;
  targetTrackId: string;
  newStartTime: MediaTime;
}

export interface TrackToCreate {
  id: string;
  type: TrackType;
  /** A display index. */
  index: number;
}

export interface MoveRequest {
  moves: readonly ElementMove[];
  createTracks?: readonly TrackToCreate[];
}

/** Throws, before anything is written, when a move names nothing or the wrong kind of track. Finding room is the caller's job. */
export class MoveElementsCommand extends TracksCommand<MoveRequest> {
  protected edit(before: SceneTracks): TracksEdit {
    const { moves, createTracks = [] } = this.input;
    let tracks = before;
    for (const { id, type, index } of createTracks.toSorted((a, b) => a.index - b.index))
      tracks = insertTrack(tracks, createTrack({ id, type }), index);

    const sources = elementsById(before);
    const targets = new Map(listTracks(tracks).map(track => [track.id, track]));
    const additions = moves.map(({ elementId, sourceTrackId, targetTrackId, newStartTime }) => {
      const source = sources.get(elementId);
      if (source?.trackId !== sourceTrackId) throw new Error('Source track or element not found');
      const track = targets.get(targetTrackId);
      if (!track) throw new Error('Target track not found');
      const { isValid, errorMessage } = validateElementForTrack({ element: source.element, track });
      if (!isValid) throw new Error(errorMessage);
      return { trackId: targetTrackId, elementId, element: { ...source.element, startTime: newStartTime } };
    });

    const reached = moves.filter(move => move.targetTrackId !== move.sourceTrackId);
    tracks = makeOwn(
      tracks,
      reached.map(({ targetTrackId }) => targetTrackId),
    );
    tracks = removeElements(
      tracks,
      moves.map(({ sourceTrackId, elementId }) => ({ trackId: sourceTrackId, elementId })),
    );
    if (this.editor.command.magnetOptions.mainTrackMagnetEnabled) {
      const block = additions
        .filter(({ trackId }) => trackId === before.main.id)
        .map(({ element }) => element);
      tracks = makeWayForBlock(tracks, block);
    }
    return { tracks: appendElements(tracks, additions), selection: selectOnly(additions) };
  }
}
