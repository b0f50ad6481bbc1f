import { isEmptyValue, listOf, textOf } from '../../model/values';
import type { Analysis, Storyboard } from '../../records';
import { lightingText } from '../lighting';
import { normalisePhrases } from '../phrases';

const joined = (value: unknown) => listOf(value).map(textOf).filter(Boolean).join('、');

export function renderFilterText(shot: Storyboard, analysis: Analysis): string {
  const isOnlyShot = !Array.isArray(analysis.storyboards) || analysis.storyboards.length <= 1;
  /** The shot's own value, else that of the whole film, if this is its only shot. */
  const orWhole = (value: unknown, whole: unknown) =>
    isEmptyValue(value) && isOnlyShot ? joined(whole) : value;
  const facts: [label: string, value: unknown][] = [
    ['光影', lightingText(shot)],
    ['画面风格', shot.aesthetic],
    ['渲染与特效', orWhole(shot.rendering_and_effects, analysis.rendering_style)],
    ['调色与滤镜', orWhole(shot.color_grading_and_filter, analysis.color_grading_and_filter)],
  ];
  return facts
    .map(([label, value]) => [label, normalisePhrases(value)])
    .filter(([, text]) => text)
    .map(([label, text]) => `${label}：${text}`)
    .join('；');
}
