import type { PromptReverseTuning } from '@/platform/features/promptReverse/tuning';
import { pickSpread } from './spread';

export interface SceneScore {
  tsMs: number;
  score: number;
}

/** Reads the scene scores from the media program's output. A frame's time stands in a line before its score. */
export function parseSceneScores(output: string): SceneScore[] {
  const scores: SceneScore[] = [];
  let time: number | undefined;
  for (const line of output.split('\n')) {
    const [, seconds] = /pts_time:\s*(\d+(?:\.\d+)?)/.exec(line) ?? [];
    if (seconds) time = Number(seconds);
    const [, score] = /lavfi\.scene_score=(\d+(?:\.\d+)?)/.exec(line) ?? [];
    if (!score || time === undefined) continue;
    scores.push({ tsMs: Math.round(time * 1000), score: Number(score) });
    time = undefined;
  }
  return scores;
}

const edgeMs = 300;

/** The times of the film's cuts: the strongest changes that keep a minimum distance. */
export function selectSceneCuts(
  scores: readonly SceneScore[],
  durationMs: number,
  { sceneCut, frames }: Pick<PromptReverseTuning, 'sceneCut' | 'frames'>,
): number[] {
  if (durationMs < 500) return [];
  const candidates = scores.filter(({ tsMs }) => tsMs >= edgeMs && tsMs <= durationMs - edgeMs);
  const highest = candidates.reduce((most, { score }) => Math.max(most, score), 0);
  const threshold = Math.max(sceneCut.minScore, Math.min(sceneCut.maxScore, highest * sceneCut.peakRatio));
  const accepted: number[] = [];
  const strongest = candidates
    .filter(({ score }) => score >= threshold)
    .sort((one, other) => other.score - one.score || one.tsMs - other.tsMs);
  for (const { tsMs } of strongest) {
    if (accepted.every(cut => Math.abs(cut - tsMs) >= sceneCut.minGapMs)) accepted.push(tsMs);
  }
  accepted.sort((one, other) => one - other);
  return pickSpread(accepted, Math.max(1, Math.trunc(frames.max) - 2));
}
