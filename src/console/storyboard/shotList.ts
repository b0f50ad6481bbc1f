import type { StoryboardShot } from '@/generation/shots/records';
import {
  createStoryboardShot,
  shotTitle,
  storyboardDuration,
  storyboardQualifies,
} from '@/generation/shots/storyboard';

export const focalLengths = ['14mm', '24mm', '35mm', '50mm', '85mm', '135mm', '200mm'];

export const apertures = ['f/1.4', 'f/2', 'f/2.8', 'f/4', 'f/5.6', 'f/8', 'f/11', 'f/16'];

export const defaultDurations = [5, 10];

const usualSeconds = 3;

export function withNewShot(
  shots: readonly StoryboardShot[],
  durations: readonly number[],
): StoryboardShot[] {
  const left = Math.max(...durations) - storyboardDuration(shots);
  const duration = String(Math.max(1, Math.min(usualSeconds, left)));
  return [...shots, { ...createStoryboardShot(shots.length), duration }];
}

export function withoutShot(shots: readonly StoryboardShot[], id: string): StoryboardShot[] {
  return shots.filter(shot => shot.id !== id).map((shot, index) => ({ ...shot, title: shotTitle(index) }));
}

/**
 * Tells the user how a run will treat the shots. It is refused where the model can't take the sum of their durations.
 */
export function judgeStoryboard(shots: readonly StoryboardShot[], durations: readonly number[]) {
  if (shots.length === 0) return { isRefused: false, text: '' };
  if (!storyboardQualifies(shots)) {
    return { isRefused: false, text: '将合成为一段提示词；两个以上分镜都填好内容和时长后逐镜生成' };
  }
  const seconds = storyboardDuration(shots);
  if (durations.includes(seconds))
    return { isRefused: false, text: `逐镜生成 ${shots.length} 个分镜，共 ${seconds} 秒` };
  return { isRefused: true, text: `当前模型不支持总时长 ${seconds} 秒（最长 ${Math.max(...durations)} 秒）` };
}
