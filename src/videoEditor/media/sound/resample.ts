import { type ReadSound, type Stereo, silence } from './samples';
import type { SoundChunk } from './soundSource';

/** Zero crossings of the filter on each side. Without a filter, sped-up or down-sampled sound whistles. */
const LOBES = 8;
const STEPS_PER_LOBE = 512;

/** One side of a sinc under a Hann window, with a margin of zeros. */
const KERNEL = Float32Array.from({ length: (LOBES + 2) * STEPS_PER_LOBE }, (_, index) => {
  const x = (Math.PI * index) / STEPS_PER_LOBE;
  if (index >= LOBES * STEPS_PER_LOBE) return 0;
  return index === 0 ? 1 : (Math.sin(x) / x) * (0.5 + 0.5 * Math.cos(x / LOBES));
});

/** Reads a source at any speed and sample rate. Speed and pitch change together. Mono fills both sides. */
export function resampleSound({
  chunks,
  fromSeconds,
  speed,
  sampleRate,
}: {
  chunks: AsyncIterator<SoundChunk, void>;
  fromSeconds: number;
  speed: number;
  sampleRate: number;
}): ReadSound {
  let held: SoundChunk[] = [];
  let sourceRate: number | undefined;
  let framesRead = 0;

  async function pull(): Promise<boolean> {
    const { value: chunk } = await chunks.next();
    if (!chunk) return false;
    sourceRate ??= chunk.sampleRate;
    held.push(chunk);
    return true;
  }

  /** Reads the frames from `first` to `end`, and forgets those before them. */
  async function slice(first: number, end: number): Promise<Stereo> {
    const endOf = (chunk?: SoundChunk) =>
      chunk ? chunk.firstFrame + chunk.length : Number.NEGATIVE_INFINITY;
    while (endOf(held.at(-1)) < end && (await pull()));
    held = held.filter(chunk => endOf(chunk) > first);
    const sound = silence(end - first);
    for (const { firstFrame, channels } of held.filter(chunk => chunk.firstFrame < end)) {
      sound.forEach((side, index) => {
        const samples = channels[index] ?? channels[0];
        const part = samples?.subarray(Math.max(0, first - firstFrame), end - firstFrame) ?? [];
        side.set(part, Math.max(0, firstFrame - first));
      });
    }
    return sound;
  }

  return async frames => {
    if (sourceRate === undefined) await pull();
    if (sourceRate === undefined) return silence(frames);
    const step = (speed * sourceRate) / sampleRate;
    const position = Math.round(fromSeconds * sourceRate) + framesRead * step;
    framesRead += frames;
    if (step === 1) return slice(position, position + frames);
    const reach = Math.ceil(LOBES * Math.max(1, step));
    const first = Math.floor(position) - reach;
    const source = await slice(first, Math.ceil(position + frames * step) + reach + 1);
    return interpolate(source, position - first, step, frames);
  };
}

function interpolate([left, right]: Stereo, offset: number, step: number, frames: number): Stereo {
  const width = Math.max(1, step);
  const reach = LOBES * width;
  const scale = STEPS_PER_LOBE / width;
  const sound = silence(frames);
  for (let frame = 0; frame < frames; frame++) {
    const centre = offset + frame * step;
    let leftSum = 0;
    let rightSum = 0;
    let weights = 0;
    for (let index = Math.ceil(centre - reach); index <= centre + reach; index++) {
      const weight = KERNEL[(Math.abs(index - centre) * scale + 0.5) | 0] ?? 0;
      leftSum += (left[index] ?? 0) * weight;
      rightSum += (right[index] ?? 0) * weight;
      weights += weight;
    }
    sound[0][frame] = leftSum / weights;
    sound[1][frame] = rightSum / weights;
  }
  return sound;
}
