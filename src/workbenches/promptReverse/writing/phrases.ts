import { doubt } from '../model/doubt';
import { textOf } from '../model/values';
import { editAroundQuotes } from './quotes';

const notes = /[（(](?:运动细节待核查|观察依据|未确认项)[：:][^\n）)]*[）)]/g;
/** Matches negations at the beginning of a clause. Elsewhere they may be quoted: a sign may well say 禁止吸烟. */
const negation =
  /(^|[，,、；;。：:（(\s])(?:请勿|切勿|严禁|禁止|不要|不得(?![不已])|不可(?!见|思议|避免|或缺))/g;

/** Matches remarks on the analysis, which say nothing about the picture. */
const aside =
  /证据不足|(?:运动|运镜|描述|证据)有冲突|待核查|^缺少.*证据|本时段缺少|^(?:根据|从)(?:画面|图片|抽帧|关键帧)(?:分析|判断|推测|可知)|^(?:分析|核查)(?:显示|表明|结果)|^(?:未知|不详|暂无|n\/?a|none|unknown)$/i;

const isAside = (piece: string) =>
  piece.split(/[，,]/).every(part => doubt.test(part) || aside.test(part.trim()));

export const withPlainNegation = (text: string): string => text.replace(negation, '$1不');

/** Makes one clean list of phrases, joined by "；", from a model's text or list. */
export function normalisePhrases(value: unknown): string {
  const text = Array.isArray(value) ? value.map(textOf).filter(Boolean).join('；') : textOf(value);
  const pieces = text
    .replace(notes, '')
    .split(/[；;。\n]+/)
    .map(piece => piece.replace(/^[\s，,；;。]+|[\s，,；;。]+$/g, ''))
    .filter(piece => piece !== '' && !isAside(piece))
    .map(withPlainNegation);
  return [...new Set(pieces)].join('；');
}

const subtitleClause =
  /(?:原片)?字幕(?:生成|内容|时序|要求|位置|样式)?(?:（[^）]*）|\([^)]*\))?\s*[：:][^；;。\n|]*/g;
const voiceInsteadOfText = /不得只显示字幕或仅用\s*BGM\s*替代人物语音[；;，,。]?/gi;
const subtitleInstruction =
  /(?:是否[ \t]*)?(?:(?:不需要|需要|无需|不要|不得|不可|请勿|切勿|严禁|禁止|没有|不含|不带|不写|无|不)[ \t]*)?(?:(?:生成|添加|显示|保留|制作|输出)[ \t]*)?字幕(?:[ \t]*(?:要求未确认|要求|位置|样式|指令))?/g;

function tidy(text: string): string {
  return text
    .replace(/([（(])[；;、，,\s]+/g, '$1')
    .replace(/[；;、，,\s]+([）)])/g, '$1')
    .replace(/（\s*）|\(\s*\)/g, '')
    .replace(/；(?:\s*；)+/g, '；')
    .replace(/，(?:\s*，)+/g, '，')
    .replace(/[；;，,、。](?:\s*[；;，,、。])*\s*。/g, '。')
    .replace(/[ \t]+\n/g, '\n');
}

/**
 * Removes all mentions of subtitles, unless they are wanted. Models draw a subtitle even where a prompt says that there
 * is none.
 */
export function stripSubtitleWording(
  value: string,
  { subtitlesEnabled }: { subtitlesEnabled: boolean },
): string {
  const text = value.trim();
  if (subtitlesEnabled || text === '') return text;
  return editAroundQuotes(text, 'SUBTITLEQUOTE', unquoted =>
    tidy(
      unquoted
        .replace(subtitleClause, '')
        .replace(voiceInsteadOfText, '必须生成清晰可听的人物语音并与口型同步；')
        .replace(subtitleInstruction, ''),
    ),
  ).trim();
}
