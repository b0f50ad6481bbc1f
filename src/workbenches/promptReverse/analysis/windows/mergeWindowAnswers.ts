import { PromptReverseError } from '../../asking/reverseError';
import { isEmptyValue, listOf, recordsIn, timeValue, withoutRepeats } from '../../model/values';
import type { Analysis, Fields } from '../../records';

const mergedLists = [
  'subjects',
  'actions',
  'scenes',
  'objects',
  'camera',
  'lighting',
  'visual_style',
  'rendering_style',
  'color_grading_and_filter',
  'warnings',
];

/** Fields that repeat the question and say nothing about the film. */
const echoes = ['frame_manifest', 'shot_boundaries_ms', 'motion_frame_manifest', 'detail_frame_manifest'];

/** Merges the answers on a film's windows or shots into one analysis. */
export function mergeWindowAnswers(answers: readonly Fields[], durationMs: number): Analysis {
  if (answers.length === 0) {
    throw new PromptReverseError('AI_RESPONSE_INVALID', 'AI 没有返回任何视频分析结果。');
  }
  const storyboards = answers.flatMap(answer => recordsIn(answer.storyboards));
  if (storyboards.length === 0) {
    throw new PromptReverseError('AI_RESPONSE_INVALID', 'AI 返回的分批结果中没有分镜。');
  }
  const startOf = ({ start_ms }: Fields) => timeValue(start_ms) ?? 0;
  const merged: Analysis = {
    duration_ms: Math.trunc(durationMs),
    storyboards: storyboards.sort((one, other) => startOf(one) - startOf(other)),
  };
  for (const name of mergedLists)
    merged[name] = withoutRepeats(answers.flatMap(answer => listOf(answer[name])));
  const taken = new Set([...Object.keys(merged), ...echoes]);
  for (const [name, value] of answers.flatMap(Object.entries)) {
    if (taken.has(name) || isEmptyValue(value)) continue;
    taken.add(name);
    merged[name] = value;
  }
  return merged;
}
