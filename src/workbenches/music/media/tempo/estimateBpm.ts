import { highestTempo, lowestTempo } from '../../model/tempoRules';

const frameLength = 1024;
const hop = 128;
/** Onset frames to each side that an onset has to stand out from. */
const neighbourhood = 16;

/** How much louder each moment is than the one before, as far as that stands out from the moments around it. */
function findOnsets(samples: Float32Array): Float32Array {
  const count = Math.max(0, Math.floor((samples.length - frameLength) / hop) + 1);
  const flux = new Float64Array(count);
  let previous = 0;
  for (let frame = 0; frame < count; frame++) {
    let energy = 0;
    for (let at = frame * hop; at < frame * hop + frameLength; at++) energy += (samples[at] ?? 0) ** 2;
    if (frame > 0) flux[frame] = Math.max(0, energy - previous);
    previous = energy;
  }
  return Float32Array.from(flux, (value, frame) => {
    const from = Math.max(0, frame - neighbourhood);
    const to = Math.min(count - 1, frame + neighbourhood);
    let sum = 0;
    for (let near = from; near <= to; near++) sum += flux[near] ?? 0;
    return Math.max(0, value - sum / (to - from + 1));
  });
}

/** How alike the onsets are to themselves, for each shift of up to `longest` frames. */
function autocorrelate(onsets: Float32Array, longest: number): number[] {
  return Array.from({ length: longest + 1 }, (_, lag) => {
    const terms = onsets.length - lag;
    let sum = 0;
    for (let at = 0; at < terms; at++) sum += (onsets[at] ?? 0) * (onsets[at + lag] ?? 0);
    return terms > 0 ? sum / terms : 0;
  });
}

/** The value between two lags. */
function valueAt(values: readonly number[], place: number): number {
  const bounded = Math.min(values.length - 1, Math.max(0, place));
  const [low, high] = [Math.floor(bounded), Math.ceil(bounded)];
  const [before = 0, after = 0] = [values[low], values[high]];
  return before + (after - before) * (bounded - low);
}

/** The summit of the parabola through the best lag and its neighbours. */
function refine(values: readonly number[], best: number, shortest: number, longest: number): number {
  if (best <= shortest || best >= longest) return best;
  const [left = 0, middle = 0, right = 0] = values.slice(best - 1, best + 2);
  const curvature = left - 2 * middle + right;
  return curvature === 0 ? best : best + (0.5 * (left - right)) / curvature;
}

const isSilent = (samples: Float32Array) =>
  Math.sqrt(samples.reduce((sum, sample) => sum + sample * sample, 0) / samples.length) < 0.0001;

/** Beats per minute; null for music whose beat can't be told, or that is shorter than six seconds. */
export function estimateBpm(samples: Float32Array, sampleRate: number): number | null {
  if (samples.length < 6 * sampleRate || isSilent(samples)) return null;
  const onsets = findOnsets(samples);
  const framesPerSecond = sampleRate / hop;
  const shortest = Math.max(1, Math.round((60 * framesPerSecond) / highestTempo));
  const longest = Math.round(framesPerSecond);
  if (onsets.length <= longest + 1) return null;

  const likeness = autocorrelate(onsets, longest + 1);
  const range = likeness.slice(shortest, longest + 1);
  const best = Math.max(...range);
  const mean = range.reduce((sum, value) => sum + value, 0) / range.length;
  if (best <= 0 || mean <= 0 || best / mean < 1.5) return null;

  const lag = refine(likeness, shortest + range.indexOf(best), shortest, longest);
  let bpm = (60 * framesPerSecond) / lag;
  // A beat is as much like the one after the next as like the next: the faster reading is what people count.
  if (bpm <= 95 && Math.round(2 * bpm) <= highestTempo && valueAt(likeness, lag / 2) >= best / 2) bpm *= 2;
  if (bpm < 70 && valueAt(likeness, Math.round(lag / 3)) >= best / 2 && Math.round(3 * bpm) <= highestTempo)
    bpm *= 3;
  return Math.min(highestTempo, Math.max(lowestTempo, Math.round(bpm)));
}
