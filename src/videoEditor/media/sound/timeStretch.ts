/*
 * Wraps a reader of stereo sound in another that plays it faster or slower at the same pitch. Each
 * call pulls fixed blocks from the source, interleaves them for the stretcher, and splits the
 * result back into two channels. The stretcher lives as long as the returned reader, so output
 * left over from one call begins the next, and the calls have to come one after another.
 */
import { Stretch } from '@soundtouchjs/core';
import { type Retime, retimeRate } from '../../model/retime';
import { type ReadSound, type Stereo, silence } from './samples';

export const RATE_EPSILON = 1e-4;
const BLOCK_FRAMES = 4096;

export function needsPitchPreservation(retime?: Retime): boolean {
  // A rate of 1.00005 is within the tolerance and counts as unchanged.
  return retime?.maintainPitch === true && Math.abs(retimeRate({ retime }) - 1) > RATE_EPSILON;
}

/** Plays a sound `tempo` times as fast at its own pitch. */
export function timeStretchSound({
  read,
  tempo,
  sampleRate,
}: {
  read: ReadSound;
  tempo: number;
  sampleRate: number;
}): ReadSound {
  const stretch = new Stretch({ sampleRate, createBuffers: true });
  // Within one of its pieces the sound runs at its own speed, so short pieces keep it in step with the picture.
  stretch.setStretchParameters({ sequenceMs: 50, seekWindowMs: 18 });
  stretch.tempo = tempo;
  const { inputBuffer: input, outputBuffer: output } = stretch;
  if (!input || !output) throw new Error('The time stretcher has no buffers');

  return async frames => {
    // At tempo 2, a block of 4096 frames yields roughly 2048, so several may be needed. `read` has
    // to go on giving blocks after the sound has ended, since only enough output or an error ends
    // the loop.
    while (output.frameCount < frames) {
      input.putSamples(interleave(await read(BLOCK_FRAMES)), 0, BLOCK_FRAMES);
      stretch.process();
    }
    const stretched = new Float32Array(frames * 2);
    output.extract(stretched, 0, frames);
    // `extract` only copies. This takes the frames out of the buffer, or the next call would give
    // them again.
    output.receive(frames);
    return separate(stretched);
  };
}

function interleave([left, right]: Stereo): Float32Array {
  const samples = new Float32Array(left.length * 2);
  for (let frame = 0; frame < left.length; frame++) {
    samples[frame * 2] = left[frame] ?? 0;
    samples[frame * 2 + 1] = right[frame] ?? 0;
  }
  return samples;
}

function separate(samples: Float32Array): Stereo {
  const [left, right] = silence(samples.length / 2);
  for (let frame = 0; frame < left.length; frame++) {
    left[frame] = samples[frame * 2] ?? 0;
    right[frame] = samples[frame * 2 + 1] ?? 0;
  }
  return [left, right];
}
