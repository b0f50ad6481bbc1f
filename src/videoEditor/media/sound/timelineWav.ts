/*
 * Renders a timeline's mix as a mono 16-bit WAV blob. The stereo windows arrive in order, and each
 * is averaged to one channel and converted before the next is asked for, so the floating-point
 * sound needn't be held whole. A timeline without length, or without a mix, gives silence instead.
 */
import { toPcm16, wavFile } from '@/common/wav';
import { type MediaTime, mediaTimeToSeconds } from '../../model/time';
import { type MixRequest, mixTimelineAudio } from './mixdown';
import type { SoundingTimeline } from './soundClips';

/** Mono at the rate that speech recognition works with: 115 MB an hour. */
const WAV_SAMPLE_RATE = 16_000;
const MIN_SILENCE_SECONDS = 0.1;

export function encodeWavPcm16({ samples }: { samples: Float32Array }): Blob {
  return wavFile([toPcm16(samples)], WAV_SAMPLE_RATE);
}

/** All that the timeline sounds like, or silence. Progress is in whole percent. */
export async function renderTimelineWav({
  totalDuration: duration,
  onProgress,
  onFailedClip,
  ...timeline
}: SoundingTimeline &
  Pick<MixRequest, 'onFailedClip'> & {
    totalDuration: MediaTime;
    onProgress?: (percent: number) => void;
  }): Promise<Blob> {
  const silentFile = () => {
    // A duration of zero still gives 0.1 s, which is 1600 samples, so the file has sound data in
    // it.
    const seconds = Math.max(MIN_SILENCE_SECONDS, mediaTimeToSeconds({ time: duration }));
    return encodeWavPcm16({ samples: new Float32Array(Math.ceil(seconds * WAV_SAMPLE_RATE)) });
  };
  if (duration <= 0) return silentFile();
  onProgress?.(10);
  const mix = await mixTimelineAudio({
    ...timeline,
    duration,
    onFailedClip,
    sampleRate: WAV_SAMPLE_RATE,
  });
  if (!mix) return silentFile();
  const pieces: Int16Array<ArrayBuffer>[] = [];
  for await (const [left, right] of mix.windows()) {
    // Half the sum stays within the range of the two channels: 0.8 and 0.6 give 0.7, where the
    // plain sum would be 1.4.
    pieces.push(toPcm16(left.map((sample, frame) => (sample + (right[frame] ?? 0)) / 2)));
  }
  onProgress?.(90);
  const file = wavFile(pieces, WAV_SAMPLE_RATE);
  onProgress?.(100);
  return file;
}
