import { PromptReverseError } from '../../asking/reverseError';
import { normaliseCameraMovement } from '../../model/camera';
import {
  addSubtitleUncertainty,
  estimatedSeconds,
  numberOr,
  recordsIn,
  setDefaults,
  strictTimeValue,
  timeValue,
} from '../../model/values';
import type { Fields, Interval, Storyboard } from '../../records';

const shortestMs = 100;
/** How far an answer's last time may lie from the window's end. */
const toleranceMs = 500;

const timedLists = ['action_phases', 'dialogue_segments', 'motion_phases', 'subtitles'] as const;
type TimedList = (typeof timedLists)[number];

const defaults = {
  subject_movement: '',
  motion_evidence: '',
  rendering_and_effects: '',
  color_grading_and_filter: '',
  bgm: '无 BGM',
  visible_texts: [],
  dialogue_segments: [],
  action_phases: [],
  sound_effects: [],
};

const timesOf = (list: TimedList, { start_ms, end_ms }: Fields) => {
  const read = list === 'subtitles' ? strictTimeValue : timeValue;
  return { from: read(start_ms), to: read(end_ms) };
};

/** Whether the model counted the time from the window's own start. */
function isRelative(shots: readonly Storyboard[], { startMs, endMs }: Interval): boolean {
  const ends = shots.flatMap(({ end_ms }) => timeValue(end_ms) ?? []);
  const starts = shots.map(({ start_ms }) => timeValue(start_ms) ?? 0);
  return (
    startMs > 0 &&
    ends.length > 0 &&
    Math.max(...ends) <= endMs - startMs + toleranceMs &&
    Math.max(...starts) < startMs
  );
}

function shiftEntry(list: TimedList, entry: Fields, { startMs, endMs }: Interval): Fields {
  const { from, to } = timesOf(list, entry);
  if (list === 'motion_phases' || list === 'subtitles') {
    if (from === undefined || to === undefined || to <= from) return entry;
    const isInWindow = from >= startMs && to <= endMs;
    if (isInWindow || from < 0 || to > endMs - startMs) return entry;
  }
  return {
    ...entry,
    ...(from !== undefined && { start_ms: from + startMs }),
    ...(to !== undefined && { end_ms: to + startMs }),
  };
}

function shiftShot(shot: Storyboard, window: Interval): void {
  shot.start_ms = (timeValue(shot.start_ms) ?? 0) + window.startMs;
  if (shot.end_ms !== undefined) shot.end_ms = (timeValue(shot.end_ms) ?? 0) + window.startMs;
  for (const list of timedLists) {
    const entries = shot[list];
    if (!Array.isArray(entries)) continue;
    // Entries that are no records stay, and are reported later.
    shot[list] = entries.map(entry => (recordsIn([entry])[0] ? shiftEntry(list, entry, window) : entry));
  }
}

/** Makes the shots follow each other without gaps. Shots for which the window has no room are left out. */
function placeShots(shots: readonly Storyboard[], { startMs, endMs }: Interval): Storyboard[] {
  const kept = shots.slice(0, Math.max(1, Math.floor((endMs - startMs) / shortestMs)));
  let cursor = startMs;
  for (const [at, shot] of kept.entries()) {
    const after = kept.length - at - 1;
    const own = timeValue(shot.end_ms) ?? cursor;
    const wanted = own > cursor ? own : cursor + Math.round(numberOr(shot.estimated_seconds, 0) * 1000);
    const latest = Math.max(cursor + 1, endMs - shortestMs * after);
    const end = after === 0 ? endMs : Math.max(cursor + shortestMs, Math.min(wanted, latest));
    Object.assign(shot, {
      number: at + 1,
      start_ms: cursor,
      end_ms: end,
      estimated_seconds: estimatedSeconds(cursor, end),
    });
    cursor = end;
  }
  return kept;
}

interface Placement {
  window: Interval;
  /** Whether all times of the answer were shifted. */
  isShifted: boolean;
}

function clipList(shot: Storyboard, list: TimedList, { window, isShifted }: Placement): Fields[] {
  const [shotStart, shotEnd] = [Number(shot.start_ms), Number(shot.end_ms)];
  const { startMs, endMs } = window;
  const isSubtitle = list === 'subtitles';
  const given = shot[list];
  const entries = recordsIn(given);
  const refuse = (reason: string) => isSubtitle && addSubtitleUncertainty(shot, reason);
  if (!Array.isArray(given)) refuse('字幕列表无效，字幕分析未完成。');
  else if (entries.length < given.length) refuse('字幕段结构无效，未生成该段字幕。');

  return entries
    .flatMap(entry => {
      const { from, to } = timesOf(list, entry);
      const isTimed = from !== undefined && to !== undefined;
      if (isSubtitle && !(isTimed && to > from)) {
        refuse('字幕起止时间无效，未生成该段字幕。');
        return [];
      }
      if (list === 'motion_phases' && !isTimed) return [];
      const [start, end] = [from ?? shotStart, to ?? shotEnd];
      const liesInWindow = isSubtitle && start < endMs && end > startMs;
      const isLate = !isShifted && start < startMs && end <= endMs - startMs + toleranceMs && !liesInWindow;
      const offset = isLate ? startMs : 0;
      const clippedStart = Math.max(start + offset, shotStart);
      const clippedEnd = Math.min(end + offset, shotEnd);
      return clippedEnd > clippedStart ? [{ ...entry, start_ms: clippedStart, end_ms: clippedEnd }] : [];
    })
    .sort((one, other) => one.start_ms - other.start_ms);
}

/** Converts a window's answer to the film's own time, and completes the required fields of its shots. */
export function normaliseWindowAnswer(answer: Fields, { startMs, endMs }: Interval): Fields {
  const start = Math.max(0, Math.trunc(startMs));
  const window = { startMs: start, endMs: Math.max(start + 1, Math.trunc(endMs)) };
  const shots: Storyboard[] = structuredClone(recordsIn(answer.storyboards));
  if (shots.length === 0) {
    const [from, to] = [window.startMs, window.endMs].map(ms => (ms / 1000).toFixed(1));
    throw new PromptReverseError('AI_RESPONSE_INVALID', `AI 未返回 ${from}～${to} 秒的分镜结果。`);
  }
  const isShifted = isRelative(shots, window);
  if (isShifted) for (const shot of shots) shiftShot(shot, window);
  const startOf = (shot: Storyboard) => timeValue(shot.start_ms) ?? window.startMs;
  shots.sort((one, other) => startOf(one) - startOf(other));
  const placed = placeShots(shots, window);
  for (const shot of placed) {
    shot.camera_movement = normaliseCameraMovement(shot.camera_movement);
    setDefaults(shot, defaults);
    for (const list of timedLists) {
      if (shot[list] !== undefined) shot[list] = clipList(shot, list, { window, isShifted });
    }
  }
  answer.storyboards = placed;
  return answer;
}
