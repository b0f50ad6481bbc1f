import { resampleSound } from '../../../media/sound/resample';
import type { Stereo } from '../../../media/sound/samples';
import type { SoundSource } from '../../../media/sound/soundSource';
import type { Stretch } from './reversedFrames';

export const SAMPLE_RATE = 48_000;

/** Decoders only go forwards, so this much is held at a time. */
const BLOCK_FRAMES = 20 * SAMPLE_RATE;

/** Sound is resampled in pieces of a second: more at once would hold up the page. */
async function readBlock(source: SoundSource, fromSeconds: number, frames: number): Promise<Stereo[]> {
  const chunks = source.chunks(fromSeconds);
  const read = resampleSound({ chunks, fromSeconds, speed: 1, sampleRate: SAMPLE_RATE });
  const pieces: Stereo[] = [];
  try {
    for (let rest = frames; rest > 0; rest -= SAMPLE_RATE)
      pieces.push(await read(Math.min(rest, SAMPLE_RATE)));
    return pieces;
  } finally {
    await chunks.return();
  }
}

/** A stretch of sound backwards. Gaps of the source become silence, so that the rest stays with its pictures. */
export async function* reverseAudioRange(
  source: SoundSource,
  { startSeconds, endSeconds }: Stretch,
): AsyncGenerator<Stereo, void> {
  // The blocks count from the start: whole seconds apart, they meet at the very sample at any rate.
  for (let end = Math.round((endSeconds - startSeconds) * SAMPLE_RATE); end > 0; ) {
    const first = Math.floor((end - 1) / BLOCK_FRAMES) * BLOCK_FRAMES;
    const pieces = await readBlock(source, startSeconds + first / SAMPLE_RATE, end - first);
    for (const [left, right] of pieces.reverse()) yield [left.toReversed(), right.toReversed()];
    end = first;
  }
}
