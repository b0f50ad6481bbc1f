/*
 * Turns a timeline into a mono 16-bit WAV file. The mix arrives in stereo windows, each averaged
 * and converted at once, and the header comes last because it needs the total byte count. A
 * timeline without length or without a mix gives a silent file that still holds some samples.
 */
import { clamp } from '../../model/numbers';
import { type MediaTime, mediaTimeToSeconds } from '../../model/time';
import { mixTimelineAudio } from './mixdown';
import type { SoundingTimeline } from './soundClips';

/** Mono at the rate that speech recognition works with: 115 MB an hour. */
export const WAV_SAMPLE_RATE = 16_000;
const MIN_SILENCE_SECONDS = 0.1;

function toPcm16(samples: Float32Array): Int16Array<ArrayBuffer> {
  // The clamp keeps loud samples from wrapping round to the other sign. The two halves scale
  // differently because the range is uneven: -1 gives -32768 and 1 gives 32767.
  return Int16Array.from(samples, sample => clamp(sample, -1, 1) * (sample < 0 ? 32768 : 32767));
}

function wavFile(pieces: Int16Array<ArrayBuffer>[]): Blob {
  const dataBytes = pieces.reduce((sum, piece) => sum + piece.byteLength, 0);
  const u16 = (...values: number[]) => new Uint16Array(values);
  const u32 = (...values: number[]) => new Uint32Array(values);
  const format = [u16(1, 1), u32(WAV_SAMPLE_RATE, WAV_SAMPLE_RATE * 2), u16(2, 16)];
  // The 36 counts the header bytes after the size field. One second has 16000 samples, so 32000
  // data bytes and a size of 32036.
  const header = ['RIFF', u32(36 + dataBytes), 'WAVE', 'fmt ', u32(16), ...format, 'data', u32(dataBytes)];
  return new Blob([...header, ...pieces], { type: 'audio/wav' });
}

export function encodeWavPcm16({ samples }: { samples: Float32Array }): Blob {
  return wavFile([toPcm16(samples)]);
}

/** All that the timeline sounds like, or silence. Progress is in whole percent. */
export async function renderTimelineWav({
  totalDuration: duration,
  onProgress,
  ...timeline
}: SoundingTimeline & { totalDuration: MediaTime; onProgress?: (percent: number) => void }): Promise<Blob> {
  const silentFile = () => {
    const seconds = Math.max(MIN_SILENCE_SECONDS, mediaTimeToSeconds({ time: duration }));
    return encodeWavPcm16({ samples: new Float32Array(Math.ceil(seconds * WAV_SAMPLE_RATE)) });
  };
  if (duration <= 0) return silentFile();
  onProgress?.(10);
  const mix = await mixTimelineAudio({ ...timeline, duration, sampleRate: WAV_SAMPLE_RATE });
  if (!mix) return silentFile();
  const pieces: Int16Array<ArrayBuffer>[] = [];
  for await (const [left, right] of mix.windows()) {
    pieces.push(toPcm16(left.map((sample, frame) => (sample + (right[frame] ?? 0)) / 2)));
  }
  onProgress?.(90);
  const file = wavFile(pieces);
  onProgress?.(100);
  return file;
}
