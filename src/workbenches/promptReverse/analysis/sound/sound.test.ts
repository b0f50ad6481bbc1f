import { expect, it } from 'vitest';
import type { Analysis, Fields } from '../../records';
import { applyBgmToStoryboards } from './applyBgm';
import { withoutBgm } from './detectBgm';
import { musicPromptText } from './musicText';
import { readReview } from './reviewAudio';
import { normalizeVoiceSegments } from './voiceSegments';

const voice = (fields: Fields = {}) => ({
  type: 'dialogue',
  source_role: 'foreground',
  text: '你好',
  start_ms: 1000,
  end_ms: 2000,
  speaker: '女孩',
  tone: '平静',
  speech_rate: '中速',
  evidence: '清晰',
  ...fields,
});

it('counts what was heard twice once, and leaves out what has no time', () => {
  const heard = normalizeVoiceSegments(
    [
      voice({ start_ms: 1100, end_ms: 2100, text: '你好。' }),
      voice(),
      voice({ start_ms: 2500, end_ms: 2500 }),
      voice({ start_ms: 9000, end_ms: 12_000, source_role: 'background_singing' }),
      voice({ start_ms: 500, end_ms: 900, type: 'shout' }),
    ],
    10_000,
  );
  expect(heard).toMatchObject([
    { start_ms: 500, type: 'unknown' },
    { start_ms: 1100, type: 'dialogue' },
    { end_ms: 10_000, type: 'singing' },
  ]);
});

const whole = {
  segments: [voice()],
  speech_status: 'present',
  sound_events: [{ kind: 'effect', start_ms: 0, end_ms: 500, description: '关门声' }],
  audio_style: '近距离收音',
  coverage_complete: true,
  uncertainties: [],
};

it.each<[string, Fields, expectsSpeech: boolean, warning: string | undefined]>([
  ['that is whole', {}, true, undefined],
  [
    'whose sounds run on after the last picture',
    { sound_events: [{ kind: 'environment', start_ms: 0, end_ms: 10_040, description: '风声' }] },
    true,
    undefined,
  ],
  ['without speech', { segments: [], speech_status: 'absent' }, false, undefined],
  ['that misses the candidates', { segments: [], speech_status: 'absent' }, true, '与转写候选冲突'],
  ['that contradicts itself', { speech_status: 'absent' }, true, '无人声结论与语音时间线冲突'],
  ['without a speaker', { segments: [voice({ speaker: '' })] }, true, '类型证据缺失'],
  [
    'of unclear singing',
    { segments: [voice({ type: 'singing', source_role: 'unknown' })] },
    true,
    '尚未确认',
  ],
  [
    'with an endless sound',
    { sound_events: [{ kind: 'effect', start_ms: 0, end_ms: 99_999 }] },
    true,
    '描述无效',
  ],
  ['without a style', { audio_style: '' }, true, '音频风格核查未完成'],
  ['that isn’t sure of itself', { uncertainties: undefined }, true, '未返回核查完整性说明'],
])('judges a review %s', (_, fields, expectsSpeech, warning) => {
  const review = readReview({ ...whole, ...fields }, { durationMs: 10_000, expectsSpeech, model: 'm' });
  expect(review.status).toBe(warning ? 'partial' : 'verified');
  expect(review.warnings.join()).toContain(warning ?? '');
});

it.each([
  [
    { music_prompt: { cn_generation_prompt: '请生成一段贴合原视频的轻快吉他，不要人声、歌词。' } },
    '轻快吉他，无人声、无歌词；压低',
  ],
  [{ music_prompt: { cn_generation_prompt: '好的。风格：民谣，但不复制具体旋律，。' } }, '风格：民谣；压低'],
  [
    { music_prompt: { style: '民谣', main_timbre_or_instruments: ['吉他', '手鼓'] } },
    /^风格：民谣；.*：吉他、手鼓；压低$/,
  ],
  [{ music_prompt: '民谣' }, ''],
])('makes of %j the music text %s', (payload, expected) => {
  const text = musicPromptText(payload, '压低');
  if (typeof expected === 'string') expect(text).toBe(expected);
  else expect(text).toMatch(expected);
});

it('tells each shot when its music plays, and invents none', () => {
  const analysis: Analysis = { storyboards: [{ start_ms: 0, end_ms: 10_000 }] };
  const bgm = () => (analysis.storyboards as Fields[])[0]?.bgm;
  const payload = {
    evidence_source: 'audio_model',
    audio_signal_profile: { music_status: 'present', has_audible_signal: true },
    music_prompt: { style: '民谣' },
    music_segments: [
      { start_ms: 6000, end_ms: 10_000, music_status: 'absent' },
      { start_ms: 0, end_ms: 4000, music_status: 'present', description: '吉他。' },
    ],
  };
  applyBgmToStoryboards(analysis, { branch: 'generated_prompt', payload }, '压低');
  expect(bgm()).toBe(
    '0-4秒：吉他；仅在本区间保留可辨音乐及原有强弱变化，不延伸到无音乐或未确认区间；4-6秒：BGM 未确认；6-10秒：无 BGM',
  );
  const overlapping = [
    { start_ms: 0, end_ms: 5000 },
    { start_ms: 4000, end_ms: 6000 },
  ];
  applyBgmToStoryboards(
    analysis,
    { branch: 'generated_prompt', payload: { ...payload, music_segments: overlapping } },
    '',
  );
  expect(bgm()).toMatch(/^音乐区间存在重叠/);
  applyBgmToStoryboards(analysis, withoutBgm({ music_status: 'uncertain' }), '压低');
  expect(bgm()).toBe('未能确认是否存在 BGM；不自动补配乐。');
});
