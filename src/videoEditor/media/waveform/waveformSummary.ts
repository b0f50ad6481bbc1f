import { type AudibleElement, isMediaBacked } from '../../model/elements';
import { clamp } from '../../model/numbers';
import { clipTimeToSourceTime, type Retime } from '../../model/retime';
import { peakAmplitude } from '../sound/samples';
import type { SoundChunk } from '../sound/soundSource';

export const WAVEFORM_BUCKET_SIZE = 256;

export interface WaveformSummary {
  sourceKey: string;
  sampleRate: number;
  totalSamples: number;
  bucketSize: number;
  /** The largest absolute sample of each bucket, over all channels. */
  amplitudes: Float32Array;
}

/** Indices of samples, despite their names. The end is not part of the range. */
export interface SampleRange {
  bucketStart: number;
  bucketEnd: number;
}

/** `id` is a media asset's id, or the address of a library sound. */
export function waveformSourceKey({ kind, id }: { kind: 'media' | 'library'; id: string }): string {
  return `${kind}:${id}`;
}

export const sourceKeyOf = (element: AudibleElement) =>
  isMediaBacked(element)
    ? waveformSourceKey({ kind: 'media', id: element.mediaId })
    : waveformSourceKey({ kind: 'library', id: element.sourceUrl });

export async function buildWaveformSummary(
  sourceKey: string,
  chunks: AsyncIterable<SoundChunk> | Iterable<SoundChunk>,
  wantedSize: number = WAVEFORM_BUCKET_SIZE,
): Promise<WaveformSummary> {
  const bucketSize = Math.max(1, Math.floor(wantedSize));
  const levels = [0];
  let sampleRate = 48_000;
  let totalSamples = 0;
  for await (const chunk of chunks) {
    const { firstFrame, length, channels } = chunk;
    sampleRate = chunk.sampleRate;
    totalSamples = Math.max(totalSamples, firstFrame + length);
    while (levels.length * bucketSize < totalSamples) levels.push(0);
    for (let start = Math.max(0, -firstFrame); start < length; ) {
      const bucket = Math.floor((firstFrame + start) / bucketSize);
      const end = Math.min(length, (bucket + 1) * bucketSize - firstFrame);
      for (const samples of channels) {
        levels[bucket] = Math.max(levels[bucket] ?? 0, peakAmplitude(samples, start, end));
      }
      start = end;
    }
  }
  return { sourceKey, sampleRate, totalSamples, bucketSize, amplitudes: Float32Array.from(levels) };
}

/** The level of one bar, on the scale of samples. */
export function rangeAmplitude({
  summary: { amplitudes, bucketSize },
  range: { bucketStart, bucketEnd },
}: {
  summary: WaveformSummary;
  range: SampleRange;
}): number {
  if (bucketEnd <= bucketStart) return 0;
  return peakAmplitude(amplitudes, Math.floor(bucketStart / bucketSize), Math.ceil(bucketEnd / bucketSize));
}

/** Which samples of the source each bar stands for. Positions are pixels within the clip. */
export function layoutWaveformBars(layout: {
  clipLeftPx: number;
  clipRightPx: number;
  barCount: number;
  barStepPx: number;
  pixelsPerSecond: number;
  clipDurationSec: number;
  sourceStartSec: number;
  retime?: Retime;
  sampleRate: number;
  maxSampleExclusive: number;
}): SampleRange[] {
  const { clipLeftPx, clipRightPx, barCount, barStepPx, retime } = layout;
  const sampleAt = (px: number) => {
    const clipTime = clamp(px / layout.pixelsPerSecond, 0, layout.clipDurationSec);
    return (layout.sourceStartSec + clipTimeToSourceTime({ clipTime, retime })) * layout.sampleRate;
  };
  return Array.from({ length: barCount }, (_, bar) => {
    const left = clipLeftPx + bar * barStepPx;
    const right = clamp(clipRightPx, left, left + barStepPx);
    return {
      bucketStart: Math.max(0, Math.floor(sampleAt(left))),
      bucketEnd: clamp(Math.ceil(sampleAt(right)), 0, layout.maxSampleExclusive),
    };
  });
}
