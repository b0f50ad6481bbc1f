import { isRecord } from '@/common/isRecord';
import { listOf, textOf } from '../../model/values';
import type { Fields } from '../../records';
import { withMixingGuidance } from '../../writing/sound/bgmText';

const labels = [
  ['style', '风格'],
  ['mood', '情绪'],
  ['tempo_or_speed', '速度'],
  ['main_timbre_or_instruments', '主要音色与乐器'],
  ['obvious_change_points', '变化'],
] as const;

const labelled = (music: Fields) =>
  labels
    .map(([field, label]) => ({ label, text: listOf(music[field]).map(textOf).filter(Boolean).join('、') }))
    .filter(({ text }) => text)
    .map(({ label, text }) => `${label}：${text}`)
    .join('；');

const request = /^\s*请?(?:生成|创作|制作)一段(?:(?:贴合原视频|与原视频[^的]*)的?)?/;

/** Turns a model's text into a description of the music: the model may have written an instruction to compose it. */
function cleanMusicText(value: string): string {
  const text = value.replace(/\s+/g, ' ').trim();
  const described = text.includes('风格：') ? text.slice(text.indexOf('风格：')) : text.replace(request, '');
  return described
    .replaceAll('原视频', '画面')
    .replace(/不复制(?:任何)?已有歌曲旋律[，,。；;、]*/g, '')
    .replace(/但不复制具体旋律[、，,的]?/g, '')
    .replace(/不要人声、歌词(?:、具体歌曲旋律或歌手特征)?/g, '无人声、无歌词')
    .replace(/^[\s，,。；;、：:]+/, '')
    .replace(/[，,]+。/g, '。')
    .replace(/。{2,}/g, '。')
    .trim();
}

/** The description of the music in an answer, with the guidance on its volume. Empty when the answer has none. */
export function musicPromptText(payload: unknown, guidance: string): string {
  if (!isRecord(payload)) return '';
  const music = isRecord(payload.music_prompt) ? payload.music_prompt : {};
  const given = [
    textOf(music.cn_generation_prompt),
    textOf(music.prompt),
    textOf(payload.prompt),
    textOf(payload.cn_generation_prompt),
    labelled(music),
  ].find(Boolean);
  return withMixingGuidance(cleanMusicText(given ?? ''), guidance);
}
