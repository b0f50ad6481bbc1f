/** Shared by the audio player and its still at low detail, so that one takes the other's place without a jump. */
import { minutesText } from '@/common/timeTexts';
import { downsamplePeaks, peekWaveformPeaks } from '@/storage/media/playback/waveformPeaks';

export const stripBarCount = 120;

/** The bars that a player shows at rest, of a sound that one has read. Nothing is decoded for them. */
export function waveformLevelsFor(src: string): number[] | undefined {
  const peaks = peekWaveformPeaks(src)?.peaks[0];
  // The rest of the strip lies beyond the node's edge.
  return peaks && downsamplePeaks(peaks, stripBarCount).slice(0, stripBarCount / 4);
}

/** Percentages for the grey bars of a sound that hasn't been read yet. */
export const placeholderWaveLevels = Array.from({ length: 36 }, (_, index) =>
  Math.round(22 + 38 * Math.abs(Math.sin(index * 0.55)) + 24 * Math.abs(Math.sin(index * 1.7))),
);

/** In pixels, for a level from 0 to 1. The root keeps quiet speech from lying flat. */
export const waveBarHeight = (level: number) => Math.max(3, Math.round(Math.sqrt(Math.min(1, level)) * 44));

export function formatPlayTime(seconds: number | undefined): string {
  if (seconds === undefined || !Number.isFinite(seconds)) return '--:--';
  return minutesText(Math.max(0, Math.floor(seconds)));
}
