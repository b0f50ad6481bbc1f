import type { ExtractedFrame } from '../../media/bridge';

const keyframes = 3;

/** The best frame of each third of the film. */
export function chooseKeyframes(
  frames: readonly ExtractedFrame[],
  quality: (index: number) => number,
): ExtractedFrame[] {
  const count = Math.min(keyframes, frames.length);
  const from = (group: number) => Math.round((group * frames.length) / count);
  return Array.from({ length: count }, (_, group) =>
    frames
      .slice(from(group), from(group + 1))
      .reduce((best, frame) => (quality(frame.index) > quality(best.index) ? frame : best)),
  );
}
