import type { AudioSample } from 'mediabunny';
import { mixDown } from '@/common/downmix';
import { loadMediaLibrary, openMediaInput } from '../mediaInput';

export interface SoundChunk {
  /** The place of its first frame in the source. Negative for what an encoder put before the start. */
  firstFrame: number;
  length: number;
  sampleRate: number;
  /** One channel or two. */
  channels: Float32Array[];
}

/** Sound that is decoded while it is read, so that an hour of it never lies in memory. */
export interface SoundSource {
  /** Reads the chunks in order, beginning at or somewhat before that second. Several readers may run at once. */
  chunks(fromSeconds: number): AsyncGenerator<SoundChunk, void>;
  close(): void;
}

/** Compressed sound is right only after the decoder has seen a few packets. */
const PRE_ROLL_SECONDS = 0.2;

/** A smaller distance between two chunks is the rounding of their timestamps, not a gap in the sound. */
const GAP_SECONDS = 0.02;

/** The browser's own decoder takes a file whole. */
const MAX_WHOLE_DECODE_BYTES = 64 * 1024 * 1024;

export function bufferSoundSource(buffer: AudioBuffer): SoundSource {
  const { length, sampleRate, numberOfChannels } = buffer;
  const channels = mixDown(
    Array.from({ length: numberOfChannels }, (_, channel) => buffer.getChannelData(channel)),
  );
  return {
    async *chunks() {
      yield { firstFrame: 0, length, sampleRate, channels };
    },
    close() {},
  };
}

/** Null for a file without a sound track. Rejects when there is sound that can't be decoded. */
export async function openSoundSource(file: Blob): Promise<SoundSource | null> {
  try {
    return await openDemuxed(file);
  } catch (error) {
    if (file.size > MAX_WHOLE_DECODE_BYTES) throw error;
    const context = new OfflineAudioContext({ length: 1, sampleRate: 48_000 });
    return bufferSoundSource(await context.decodeAudioData(await file.arrayBuffer()));
  }
}

async function openDemuxed(file: Blob): Promise<SoundSource | null> {
  const { AudioSampleSink } = await loadMediaLibrary();
  const input = await openMediaInput(file);
  try {
    const track = await input.getPrimaryAudioTrack();
    if (!track) {
      input.dispose();
      return null;
    }
    if (!(await track.canDecode())) throw new Error('The sound has an unsupported codec');
    const sink = new AudioSampleSink(track);
    return {
      chunks: from => toChunks(sink.samples(from > PRE_ROLL_SECONDS ? from - PRE_ROLL_SECONDS : undefined)),
      close: () => input.dispose(),
    };
  } catch (error) {
    input.dispose();
    throw error;
  }
}

async function* toChunks(samples: AsyncIterable<AudioSample>): AsyncGenerator<SoundChunk, void> {
  let expected = Number.NEGATIVE_INFINITY;
  for await (const sample of samples) {
    const { sampleRate, numberOfFrames: length } = sample;
    const stamped = Math.round(sample.timestamp * sampleRate);
    const firstFrame = Math.abs(stamped - expected) < GAP_SECONDS * sampleRate ? expected : stamped;
    const channels = mixDown(
      Array.from({ length: sample.numberOfChannels }, (_, planeIndex) => {
        const plane = new Float32Array(length);
        sample.copyTo(plane, { planeIndex, format: 'f32-planar' });
        return plane;
      }),
    );
    sample.close();
    expected = firstFrame + length;
    yield { firstFrame, length, sampleRate, channels };
  }
}
