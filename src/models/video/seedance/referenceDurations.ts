import { probeMediaSeconds } from '../../media/probes';

/** Answers nothing for what can't be read, which is left to the upstream. */
export type MeasureSeconds = (url: string, kind: 'video' | 'audio') => Promise<number | undefined>;

export interface DurationLimits {
  maxSingleSec: number;
  maxTotalSec: number;
}

const usual: DurationLimits = { maxSingleSec: 15, maxTotalSec: 15 };
const long: DurationLimits = { maxSingleSec: 30, maxTotalSec: 30 };

const limitsByModel: Record<string, DurationLimits> = {
  'parlo-seedance-2-5': long,
  'parlo-seedance-2-5-ht': long,
  'volcengine-seedance-2-5': long,
};

export const durationLimitsOf = (model: string): DurationLimits => limitsByModel[model] ?? usual;

export async function measureAll(
  urls: readonly string[],
  kind: 'video' | 'audio',
  measure: MeasureSeconds = probeMediaSeconds,
): Promise<number[]> {
  const seconds = await Promise.all(urls.map(url => measure(url, kind)));
  return seconds.filter(one => one !== undefined);
}

export const sumOf = (seconds: readonly number[]) => seconds.reduce((sum, one) => sum + one, 0);

/** Refuses references that the upstream would refuse for their length; answers their seconds together. */
export async function checkReferenceDurations(
  urls: readonly string[],
  kind: 'video' | 'audio',
  measure: MeasureSeconds | undefined,
  { maxSingleSec, maxTotalSec }: DurationLimits,
): Promise<number> {
  const name = kind === 'video' ? '视频' : '音频';
  const durations = await measureAll(urls, kind, measure);
  for (const seconds of durations) {
    // Files are a little longer or shorter than they say.
    if (seconds < 1.9 || seconds > maxSingleSec + 0.1) {
      throw new Error(`${name}时长需在 2-${maxSingleSec} 秒之间，当前${name}时长${seconds.toFixed(1)}s`);
    }
  }
  const total = sumOf(durations);
  if (total > maxTotalSec + 0.1) throw new Error(`${name}总时长不能超过 ${maxTotalSec} 秒`);
  return total;
}
