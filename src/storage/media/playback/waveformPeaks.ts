import { createLimiter, withTimeout } from '@/common/async';
import { LruMap } from '@/common/lruMap';
import { whenIdle } from '@/common/whenIdle';
import { readAddressBlob } from '../assetBytes';
import { mediaUrlKey } from '../displayUrl';

export interface WaveformPeaks {
  /** For one or two channels: the strongest sample of each stretch, from -1 to 1. */
  peaks: number[][];
  /** Seconds. */
  duration: number;
}

const peakCount = 1024;

const waveformPeaksCache = new LruMap<string, WaveformPeaks>(50);

/** A decoded sound is large, and a canvas may show dozens at once. */
const waveformDecodeSlot = createLimiter(2);

/** Neighbours share samples where there are fewer than peaks. */
export function peaksOfChannel(samples: Float32Array): number[] {
  const stretch = samples.length / peakCount;
  return Array.from({ length: peakCount }, (_, index) => {
    let peak = 0;
    for (const sample of samples.subarray(Math.floor(index * stretch), Math.ceil((index + 1) * stretch)))
      if (Math.abs(sample) > Math.abs(peak)) peak = sample;
    return Math.round(peak * 10_000) / 10_000;
  });
}

/** `count` levels from 0 to 1. */
export function downsamplePeaks(peaks: readonly number[] | undefined = [], count: number): number[] {
  const startOf = (index: number) => Math.floor((index * peaks.length) / count);
  return Array.from({ length: count }, (_, index) => {
    const own = peaks.slice(startOf(index), Math.max(startOf(index) + 1, startOf(index + 1)));
    return Math.max(0, ...own.map(Math.abs));
  });
}

/** No sound of ten minutes is smaller, and most sounds are: they need no library. */
const leastLongBytes = 1_000_000;

async function decodeAudioPeaks(src: string): Promise<WaveformPeaks> {
  const file = await readAddressBlob(src, 'audio/mpeg');
  if (file.size >= leastLongBytes) {
    const { readLongSoundPeaks } = await import('./longSoundPeaks');
    const long = await readLongSoundPeaks(file).catch(() => undefined);
    if (long) return long;
  }
  const sound = await new OfflineAudioContext(1, 1, 8000).decodeAudioData(await file.arrayBuffer());
  const peaks = Array.from({ length: Math.min(2, sound.numberOfChannels) }, (_, channel) =>
    peaksOfChannel(sound.getChannelData(channel)),
  );
  return { peaks, duration: sound.duration };
}

export const peekWaveformPeaks = (src: string) => waveformPeaksCache.get(mediaUrlKey(src));

/** Decodes when the page has time for it, and not at all for an asker that has left by then. */
export async function loadWaveformPeaks(src: string, signal: AbortSignal): Promise<WaveformPeaks> {
  await new Promise<void>(resolve => whenIdle(resolve, 500));
  return waveformDecodeSlot(async () => {
    signal.throwIfAborted();
    const found =
      peekWaveformPeaks(src) ?? (await withTimeout(decodeAudioPeaks(src), 30_000, '波形解码超时'));
    waveformPeaksCache.set(mediaUrlKey(src), found);
    return found;
  });
}
