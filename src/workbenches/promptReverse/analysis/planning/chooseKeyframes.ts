import type { ExtractedFrame } from '../../media/bridge';
import type { SeenFilm } from '../filmRun';
import { besideCutMs } from './planFrames';

const keyframes = 3;

/**
 * Chooses the best frame of each third. Frames beside a cut are avoided: they can be blurred, and two of them from
 * neighbouring thirds would show the same shot.
 */
export function chooseKeyframes({ frames, cuts, quality }: SeenFilm): ExtractedFrame[] {
  const count = Math.min(keyframes, frames.length);
  const from = (group: number) => Math.round((group * frames.length) / count);
  const isClear = ({ tsMs }: ExtractedFrame) => cuts.every(cut => Math.abs(cut - tsMs) > besideCutMs);
  return Array.from({ length: count }, (_, group) => {
    const third = frames.slice(from(group), from(group + 1));
    const clear = third.filter(isClear);
    return (clear.length > 0 ? clear : third).reduce((best, frame) =>
      quality(frame.index) > quality(best.index) ? frame : best,
    );
  });
}
