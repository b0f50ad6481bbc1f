import { expect, it } from 'vitest';
import { promptReversePrompts } from '@/platform/features/promptReverse/prompts';
import { captionTexts, isCaptionText } from './captions/captionTexts';
import { removeCaptionQuotes } from './captions/removeCaptionQuotes';
import { textSimilarity } from './captions/similarity';
import { subtitleLine, validateSubtitle } from './captions/subtitles';
import { shownPrompt } from './citations';
import { sourceGeometry } from './geometry';
import { finishImagePrompt } from './imagePrompt';
import { normalisePhrases, stripSubtitleWording } from './phrases';
import { applyAudioReview } from './sound/applyAudioReview';
import { removeBgmClauses, withMixingGuidance } from './sound/bgmText';

it.each([
  [['红衣；红衣', '短发（观察依据：F01）'], '红衣；短发'],
  ['无法可靠判定运镜', ''],
  ['主体运动有冲突，无法可靠判定是否转身；向前走。', '向前走'],
  ['不要裁切，手持禁止吸烟的牌子', '不裁切，手持禁止吸烟的牌子'],
  ['左手，不可见', '左手，不可见'],
  ['男子无法挣脱绳索；她不确定地望向门口', '男子无法挣脱绳索；她不确定地望向门口'],
  [undefined, ''],
])('%j reads %j', (value, text) => expect(normalisePhrases(value)).toBe(text));

it.each([
  ['原片字幕：白色底部居中；人物说“看字幕”', '；人物说“看字幕”'],
  ['中景，不要生成字幕，暖光', '中景，暖光'],
  ['中景。暖光。不添加字幕。', '中景。暖光。'],
  ['海边（无字幕）。\n字幕位置\n街道', '海边。\n\n街道'],
  ['不得只显示字幕或仅用 BGM 替代人物语音。', '必须生成清晰可听的人物语音并与口型同步；'],
])('without subtitles, %j is %j', (text, stripped) => {
  expect(stripSubtitleWording(text, { subtitlesEnabled: false })).toBe(stripped);
  expect(stripSubtitleWording(` ${text}\n`, { subtitlesEnabled: true })).toBe(text);
});

it.each([
  [1920, 1080, '16:9', '横向'],
  [1080, 1920, '9:16', '竖向'],
  [1280, 722, '16:9', '横向'],
  [4000, 1000, '4:1', '横向'],
  [500, 500, '1:1', '方形'],
])('%i × %i is %s', (width, height, aspect_ratio, orientation) =>
  expect(sourceGeometry(width, height)).toEqual({ width, height, aspect_ratio, orientation }),
);

it('finishes a picture’s prompt once, with its newest frame', () => {
  const texts = {
    lightingGuidance: promptReversePrompts.lightingGuidance,
    geometryTemplate: promptReversePrompts.imageGeometryTemplate,
  };
  const analysis = {
    lighting: '柔和的自然光',
    lighting_profile: { source: '窗边', direction: '左前方' },
    source_geometry: sourceGeometry(1920, 1080),
  };
  const once = finishImagePrompt('一只猫坐在桌上', analysis, texts);
  expect(once.split('\n')).toEqual([
    '【原图画幅约束】画幅 1920×1080，比例 16:9，横向构图，主体完整，不裁切、不拉伸。',
    '一只猫坐在桌上',
    '原图光影：柔和的自然光；方向：左前方；光源：窗边。',
    texts.lightingGuidance,
  ]);
  expect(finishImagePrompt(once, analysis, texts)).toBe(once);
  const turned = { ...analysis, source_geometry: sourceGeometry(1080, 1920) };
  expect(finishImagePrompt(once, turned, texts).split('\n').slice(1)).toEqual(once.split('\n').slice(1));
  expect(finishImagePrompt('逆光的猫', { source_geometry: {} }, texts)).toBe(
    `逆光的猫\n${texts.lightingGuidance}`,
  );
});

it('shows a citation like any other mention', () => {
  expect(shownPrompt('参考 @【参考图1】与@【参考图10】')).toBe('参考 @参考图1与@参考图10');
});

const bgmOff = 'BGM 已关闭，不生成背景音乐';
const shots = () => ({
  storyboards: [
    { start_ms: 0, end_ms: 5000, dialogue_segments: [{ text: '猜的' }] },
    { start_ms: 5000, end_ms: 9000 },
  ] as Record<string, unknown>[],
});
const voice = { type: 'dialogue', text: '你好', start_ms: 2000, end_ms: 7000 };
const review = {
  status: 'verified',
  audio_style: '干净',
  sound_events: [{ kind: 'environment', start_ms: 4000, end_ms: 6000, description: '风声' }],
};

it('gives each shot what is heard in its time', () => {
  const analysis = shots();
  applyAudioReview(analysis, { review, segments: [voice] }, { bgmOff });
  expect(analysis.storyboards).toMatchObject([
    {
      dialogue_segments: [{ text: '你好', audio_verified: true }],
      environment_sounds: ['4-5秒：风声'],
      audio_review_status: 'verified',
    },
    {
      dialogue_segments: [],
      audio_continuation: ['延续 2 秒开始的同一句人声至 7 秒，不重新起句'],
      environment_sounds: ['5-6秒：风声'],
    },
  ]);
});

it('trusts no voice of a partial check, and leaves out songs along with the music', () => {
  const partial = shots();
  applyAudioReview(partial, { review: { status: 'partial' }, segments: [voice] }, { bgmOff });
  expect(partial.storyboards).toMatchObject([{ dialogue_segments: [], audio_style: '未确认' }, {}]);

  const quiet = shots();
  const song = { ...voice, source_role: 'background_singing' };
  applyAudioReview(quiet, { review, bgm_enabled: false, segments: [song] }, { bgmOff });
  expect(quiet).toMatchObject({
    bgm_enabled: false,
    storyboards: [{ dialogue_segments: [], bgm: bgmOff }, {}],
  });
});

it.each([
  ['无 BGM', false],
  [`${bgmOff}。`, false],
  ['未能确认是否存在 BGM', false],
  ['轻快的吉他。', true],
])('%j gets advice on its loudness: %j', (text, isAdvised) => {
  const advised = withMixingGuidance(text, '不盖过人声');
  expect(advised).toBe(isAdvised ? '轻快的吉他；不盖过人声' : text);
  expect(withMixingGuidance(advised, '不盖过人声')).toBe(advised);
});

it('takes the music out of a prompt, and leaves quotes and other sounds', () => {
  const prompt = '对白：“BGM：关掉”；音效：无；BGM：吉他；渐强；对白/旁白：本时段无。';
  expect(removeBgmClauses(prompt, bgmOff)).toBe(
    `对白：“BGM：关掉”；音效：无；对白/旁白：本时段无。\n\n${bgmOff}`,
  );
});

it.each([
  ['', '', 1, 0],
  ['abcd', 'bcde', 0.75, 3],
  ['今天天气很好', '今天天汽很好', 10 / 12, 3],
  ['甲', '乙', 0, 0],
])('%j and %j are %d alike', (one, other, ratio, longestBlock) =>
  expect(textSimilarity(one, other)).toEqual({ ratio, longestBlock }),
);

const spoken = { dialogue_segments: [{ type: 'dialogue', text: '大家好，今天给你们看一款新的保温杯' }] };

it.each([
  [{ text: '今天给你们看一款', location: '包装正面' }, true],
  [{ text: '今天给你门看一款', location: '底部' }, true],
  [{ text: '今天给你门看一款', location: '包装正面' }, false],
  [{ text: '保温杯', purpose: '商品文字' }, false],
  [{ text: '别的', type: 'subtitle' }, true],
  [{ text: '保温杯', type: '非字幕' }, false],
  ['出口', false],
])('%j is a caption: %j', (visible, isCaption) => expect(isCaptionText(visible, spoken)).toBe(isCaption));

it('removes captions from the words on the picture, and never from what is said', () => {
  const analysis = {
    excluded_caption_texts: ['大家好'],
    storyboards: [{ subtitles: [{ text: '再见' }] }],
  };
  expect(captionTexts(analysis)).toEqual(['大家好', '再见']);
  const cases = [
    ['画面文字：“大家好”（底部）；“出口”。对白：“大家好”。', '画面文字：“出口”。对白：“大家好”。'],
    ['场景为海边。画面文字：“大家好”。', '场景为海边。'],
    ['画面文字：大家，好；对白：再见', '；对白：再见'],
    ['画面文字：“再见”（招牌）', '画面文字：“再见”（招牌）'],
    ['画面文字：出口，对白：再见。', '画面文字：出口，对白：再见。'],
  ] as const;
  for (const [prompt, rest] of cases) expect(removeCaptionQuotes(prompt, analysis)).toBe(rest);
});

const subtitle = { text: '你好', start_ms: 500, end_ms: 3000, evidence: 'F01', location: '底部' };

it.each([
  [null, '字幕段结构无效'],
  [{ ...subtitle, text: '未确认' }, '字幕文字未确认'],
  [{ ...subtitle, evidence: '' }, '字幕缺少画面证据'],
  [{ ...subtitle, start_ms: 0.5 }, '字幕起止时间无效或未确认'],
  [{ ...subtitle, start_ms: 2500 }, '字幕时间与所属分镜不重叠'],
])('refuses the subtitle %j: %s', (value, reason) =>
  expect(validateSubtitle(value, [0, 2000])).toEqual({ reason }),
);

it('writes the subtitles of a shot with their times', () => {
  const shot = { start_ms: 0, end_ms: 2000, subtitles: [subtitle, {}] };
  expect(subtitleLine(shot)).toBe('原片字幕（原视频绝对时间）：0.5-2秒：原文“你好”，位置：底部');
  expect(subtitleLine({ ...shot, end_ms: 0 })).toBe('');
});
