import { isRecord } from '@/common/isRecord';
import { moveToCuts } from '../../model/cutTimes';
import { mergeMotionPhases, normaliseMotionPhases, storyboardMotionPhases } from '../../model/motionPhases';
import {
  addSubtitleUncertainty,
  estimatedSeconds,
  isEmptyValue,
  listOf,
  numberOr,
  recordsIn,
  sortedTimes,
  spanText,
  strictTimeValue,
  textOf,
  withoutRepeats,
} from '../../model/values';
import type { Analysis, Fields, Storyboard } from '../../records';
import { normalizeStoryboardTimeline } from './normalizeStoryboardTimeline';

const edgeMs = 300;

/** The cuts without those at the very edges of the film. */
export function usableCuts(cuts: readonly number[], durationMs: number): number[] {
  return sortedTimes(cuts.map(Math.trunc).filter(cut => cut >= edgeMs && cut <= durationMs - edgeMs));
}

interface Observed {
  shot: Storyboard;
  start: number;
  end: number;
}

function observedIntervals(shots: readonly Storyboard[], durationMs: number): Observed[] {
  let cursor = 0;
  return shots.map((shot, index) => {
    const start = Math.max(cursor, numberOr(shot.start_ms, 0) || cursor);
    const isLast = index === shots.length - 1;
    const end = isLast ? durationMs : Math.max(start + 1, numberOr(shot.end_ms, 0) || start);
    cursor = end;
    return { shot, start, end: Math.min(end, durationMs) };
  });
}

const textFields = [
  'shot_type',
  'view_angle',
  'camera_movement',
  'subject_movement',
  'motion_evidence',
  'action',
  'scene',
  'bgm',
  'audio_style',
  'rendering_and_effects',
  'color_grading_and_filter',
  'aesthetic',
  'lighting',
];

const listFields = [
  'subjects',
  'visible_texts',
  'dialogue_segments',
  'action_phases',
  'sound_effects',
  'environment_sounds',
  'audio_continuation',
  'subtitle_uncertainties',
  'performance_conflicts',
];

const clippedLists = ['dialogue_segments', 'action_phases', 'subtitles'];
const timedLists = [...clippedLists, 'motion_phases'];

function mergeFields(shot: Storyboard, sources: readonly Storyboard[]): void {
  for (const field of textFields) {
    const texts = sources.flatMap(source => listOf(source[field]).map(textOf)).filter(Boolean);
    if (texts.length > 0) shot[field] = [...new Set(texts)].join('；');
  }
  const hasSubtitles = sources.some(({ subtitles }) => subtitles !== undefined);
  for (const field of hasSubtitles ? [...listFields, 'subtitles'] : listFields) {
    if (sources.every(source => source[field] === undefined)) continue;
    shot[field] = withoutRepeats(sources.flatMap(source => listOf(source[field])));
  }
}

/** Merges the lighting seen in a shot. Lighting that changes within the shot is described with times. */
function mergeLighting(shot: Storyboard, sources: readonly Observed[], start: number, end: number): void {
  const entries = new Map<string, string[]>();
  for (const source of sources) {
    const { lighting_profile: profile } = source.shot;
    for (const [aspect, value] of isRecord(profile) ? Object.entries(profile) : []) {
      const text = listOf(value).map(textOf).filter(Boolean).join('；');
      if (!text) continue;
      const span = spanText(Math.max(start, source.start), Math.min(end, source.end));
      entries.set(aspect, [...(entries.get(aspect) ?? []), `${span}秒：${text}`]);
    }
  }
  if (!sources.some(source => isRecord(source.shot.lighting_profile))) return;
  shot.lighting_profile = Object.fromEntries(
    [...entries].map(([aspect, texts]) => [aspect, texts.join('；')]),
  );
}

/** The entries of a timed list that fall into the shot, cut to its time. */
function clipEntries(list: unknown, start: number, end: number, isStrict: boolean): Fields[] {
  const finite = (value: unknown, fallback: number) =>
    value === undefined ? fallback : numberOr(value, Number.NaN);
  return recordsIn(list)
    .filter(
      ({ start_ms, end_ms }) =>
        !isStrict || (strictTimeValue(start_ms) !== undefined && strictTimeValue(end_ms) !== undefined),
    )
    .map(entry => {
      const times = [finite(entry.start_ms, start), finite(entry.end_ms, end)];
      const [from = start, to = start] = times.every(Number.isFinite) ? times : [start, start];
      const clipped = Math.min(Math.max(from, start), end);
      return { ...entry, start_ms: clipped, end_ms: Math.min(Math.max(to, clipped), end) };
    })
    .filter(entry => entry.end_ms > entry.start_ms)
    .sort((one, other) => one.start_ms - other.start_ms);
}

function buildShot(
  observed: readonly Observed[],
  [start, end]: [number, number],
  subtitlesEnabled: boolean,
): Storyboard | undefined {
  const overlapping = observed.filter(source => source.start < end && source.end > start);
  const distance = (source: Observed) => Math.abs(Math.floor((source.start + source.end) / 2) - start);
  const nearest = observed.reduce((best, source) => (distance(source) < distance(best) ? source : best));
  const sources = overlapping.length > 0 ? overlapping : [nearest];
  const shots = sources.map(source => source.shot);
  const shot: Storyboard = structuredClone(shots[0] ?? {});
  Object.assign(shot, { start_ms: start, end_ms: end, estimated_seconds: estimatedSeconds(start, end) });
  if (overlapping.length > 0) mergeLighting(shot, overlapping, start, end);
  mergeFields(shot, shots);
  if (subtitlesEnabled && shots.some(({ subtitles }) => subtitles === undefined)) {
    addSubtitleUncertainty(shot, '部分画面窗口未返回字幕观察，字幕分析未完成。');
  }
  for (const field of clippedLists) {
    if (Array.isArray(shot[field])) {
      shot[field] = clipEntries(shot[field], start, end, field === 'subtitles');
    }
  }
  const phases = overlapping.flatMap(source => {
    const own = { ...source.shot, start_ms: source.start, end_ms: source.end };
    const [from, to] = [Math.max(start, source.start), Math.min(end, source.end)];
    return normaliseMotionPhases(storyboardMotionPhases(own, { legacy: true }), from, to);
  });
  if (!isEmptyValue(phases)) shot.motion_phases = mergeMotionPhases(phases, start, end);
  return shot;
}

const withListsAtCuts =
  (cuts: readonly number[]) =>
  (shot: Storyboard): Storyboard => {
    const lists = timedLists.filter(field => Array.isArray(shot[field]));
    const moved = lists.map(field => [field, moveToCuts(recordsIn(shot[field]), cuts)]);
    return { ...shot, ...Object.fromEntries(moved) };
  };

/**
 * Makes one storyboard for each shot between two cuts, from all observations in its time. A film without cuts is a
 * single shot if intervals are forced; otherwise the models' own shots stay.
 */
export function fitStoryboardsToShots(
  analysis: Analysis,
  durationMs: number,
  cuts: readonly number[],
  { forceDetectedIntervals }: { forceDetectedIntervals: boolean },
): Analysis {
  const inner = usableCuts(cuts, durationMs);
  const isFitted = inner.length > 0 || forceDetectedIntervals;
  const shots = recordsIn(analysis.storyboards);
  if (!isFitted || shots.length === 0) return normalizeStoryboardTimeline(analysis, durationMs);
  const times = [0, ...inner, durationMs];
  const observed = observedIntervals(moveToCuts(shots, times).map(withListsAtCuts(times)), durationMs);
  analysis.storyboards = times
    .slice(1)
    .map((end, index) => buildShot(observed, [times[index] ?? 0, end], analysis.subtitles_enabled === true));
  return normalizeStoryboardTimeline(analysis, durationMs);
}
