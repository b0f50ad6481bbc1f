import { expect, it } from 'vitest';
import type { Analysis, Fields, Storyboard } from '../../records';
import { mergeChecks } from './mergeChecks';
import { motionTimes, motionWindows } from './motionWindows';
import { parseMotionSegments } from './parseMotionSegments';

it('looks at movement in stretches of 8 seconds, at most 32 of them', () => {
  const ends = (durationMs: number) => motionWindows(durationMs).map(({ endMs }) => endMs);
  expect(ends(16_000)).toEqual([16_000]);
  expect(ends(16_001)).toEqual([8000, 16_000, 16_001]);
  expect(ends(256_000)).toHaveLength(32);
  const hour = motionWindows(3_600_000);
  expect([hour.length, hour[0]?.startMs, hour.at(-1)?.endMs]).toEqual([32, 0, 3_600_000]);
  const times = motionTimes({ startMs: 8000, endMs: 16_000 }, 20_000);
  expect([times[0], times[1], times.at(-1)]).toEqual([7250, 8000, 16_750]);
  expect(times).toContain(16_250);
});

const movement = (fields: Fields = {}) => ({
  start_ms: 0,
  end_ms: 8000,
  camera_movement: '镜头推近',
  subject_movement: '人物静止',
  motion_evidence: '背景变大',
  confidence: 'high',
  ...fields,
});
const later = { startMs: 8000, endMs: 16_000 };

it.each<[string, unknown, [number, number] | string]>([
  ['counted from the window’s start', [movement({ end_ms: 7000 })], [8000, 15_000]],
  ['in the film’s time', [movement({ start_ms: 7000, end_ms: 12_000 })], [8000, 12_000]],
  ['outside of the window', [movement({ start_ms: 20_000, end_ms: 21_000 })], '不在本次观察时间范围内'],
  ['without an end', [movement({ end_ms: true })], '运镜阶段时间无效'],
  ['that are no records', ['推近'], '运镜阶段格式不完整'],
  ['that are missing', [], '没有返回有效阶段'],
])('reads movements %s', (_, segments, expected) => {
  const read = () =>
    parseMotionSegments({ segments }, later).map(({ start_ms, end_ms }) => [start_ms, end_ms]);
  if (typeof expected === 'string') expect(read).toThrow(expected);
  else expect(read()).toEqual([expected]);
});

const answer = (segments: Fields[]) => ({ json: { segments }, raw: '{}' });
const film = (shot: Storyboard = {}): Analysis => ({
  actions: ['人物转身'],
  storyboards: [{ number: 1, start_ms: 0, end_ms: 8000, ...shot }],
});
const shotOf = ({ storyboards }: Analysis) => (storyboards as Storyboard[])[0];

it('marks where one check saw a still person and the other a turning one', () => {
  const analysis = film({ subjects: [{ appearance: '女孩' }] });
  const acting = { start_ms: 2000, end_ms: 4000, body_pose_and_action: '转身离开', mouth: '微张' };
  mergeChecks(analysis, { motion: answer([movement()]), performance: answer([acting]) });
  expect(shotOf(analysis)).toMatchObject({
    motion_confidence: 'low',
    action: '人物按下方时序完成连续表情、手势与姿态变化',
    subjects: [{ expression_and_gaze: '2-4 秒：微张' }],
    motion_phases: [
      { end_ms: 2000, verified: true },
      { end_ms: 4000, verified: false, subject_movement: '主体运动有冲突，无法可靠判定是否转身' },
      { end_ms: 8000, verified: true },
    ],
  });
  expect(analysis.warnings).toEqual([expect.stringContaining('分镜 1 的人物运动存在不同观察结果')]);
  expect(analysis.actions).toEqual(['人物转身']);
});

it('tells a moving camera from a still person when nobody objects', () => {
  const analysis = film();
  const acting = { start_ms: 0, end_ms: 8000, body_pose_and_action: '没有转身，保持站姿' };
  mergeChecks(analysis, { motion: answer([movement()]), performance: answer([acting]) });
  expect(shotOf(analysis)).toMatchObject({ camera_movement: '镜头推近', motion_confidence: 'high' });
  expect(analysis.actions).toEqual(['人物保持姿态', '主体整体基本静止，观察角度变化主要来自摄影机运动']);
});

it('keeps the analysis where nothing was seen, and leaves out acting that the shot can’t show', () => {
  const analysis = film({ shot_type: '头胸部特写', camera_movement: '镜头拉远' });
  const acting = { start_ms: 0, end_ms: 8000, body_pose_and_action: '双脚特写' };
  mergeChecks(analysis, {
    motion: answer([movement({ start_ms: 9000, end_ms: 10_000 })]),
    performance: answer([acting]),
  });
  expect(shotOf(analysis)).toMatchObject({ camera_movement: '镜头拉远', performance_conflicts: [acting] });
  expect(analysis.warnings).toEqual([
    '0-8秒缺少有效运镜校验，保留主分析，不能视为固定镜头。',
    expect.stringContaining('分镜 1 的表演分析与画面构图不一致'),
  ]);
});
