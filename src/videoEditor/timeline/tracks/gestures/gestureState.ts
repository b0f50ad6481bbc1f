import { create } from 'zustand';
import type { Rect } from '../../../geometry/points';
import type { MediaTime } from '../../../model/time';
import type { TrackType } from '../../../model/tracks';
import type { DropTarget } from './dropTarget';

/** The marks that a running gesture shows beside the cut itself. */
interface GestureState {
  /** The clips that are being dragged, and the tracks that they come from. */
  dragged: { ids: ReadonlySet<string>; trackIds: ReadonlySet<string> } | null;
  /** How far the dragged clips have moved sideways, in the coarse steps by which blocks are mounted. */
  coarseShift: number;
  trimmedIds: ReadonlySet<string> | null;
  /** The display index at which a track would open. */
  newTrackIndex: number | null;
  /** Where an asset card would land, and the block that it would make there. */
  drop: { target: DropTarget; ghost?: { trackType: TrackType; duration: MediaTime } } | null;
  isFileOver: boolean;
  marquee: Rect | null;
}

const resting: GestureState = {
  dragged: null,
  coarseShift: 0,
  trimmedIds: null,
  newTrackIndex: null,
  drop: null,
  isFileOver: false,
  marquee: null,
};

export const useGestureState = create<GestureState>(() => resting);

export const clearGestureState = () => useGestureState.setState(resting);

/** The offset in pixels of each dragged block. Blocks write theirs to their style; React never hears of it. */
export const dragOffsets = create<{ x: number; yByElementId: ReadonlyMap<string, number> }>(() => ({
  x: 0,
  yByElementId: new Map(),
}));
