import { editAroundQuotes } from '../quotes';

const note = '(?:（[^）]*）|\\([^)]*\\))?';
/** The labels that may follow a clause on music. */
const nextLabels =
  '对白与旁白|对白/旁白|对白|旁白|演唱与歌词|演唱/歌词|演唱|人声|声效|音效|环境声|音频风格|原片字幕|字幕|时长|渲染|画面|光影';
const bgmClause = new RegExp(
  `(?:BGM|背景音乐|背景配乐|配乐|混音)\\s*[：:][\\s\\S]*?(?=(?:${nextLabels})${note}[：:]|\\||\\n\\s*\\n|$)`,
  'gi',
);

const tidyEnds = (text: string) => text.replace(/^[；;，,\s]+|[；;，,\s]+$/g, '');

/** Removes all music from a prompt, and adds `bgmOff` at its end. */
export function removeBgmClauses(text: string, bgmOff: string): string {
  const rest = editAroundQuotes(tidyEnds(text.replaceAll(bgmOff, '')), 'QUOTE', unquoted =>
    unquoted.replace(bgmClause, ''),
  );
  return `${tidyEnds(rest)}\n\n${bgmOff}`;
}

const isUnsure = /未能确认|无法确认|未确认|未核实|尚未核实|不能确认|不确定|待核查|未识别/;
const saysNone = /^(?:(?:BGM|背景音乐)\s*[：:]\s*)?(?:无\s*BGM|无配乐|无音乐|无)[。；;，,\s]*$/i;

/** Adds guidance on the volume to a description of music. Other texts stay unchanged. */
export function withMixingGuidance(value: string, guidance: string): string {
  const text = value.trim();
  const advice = guidance.replace(/^[。；;\s]+|[。；;\s]+$/g, '');
  const isComplete =
    text === '' ||
    text.includes('BGM 已关闭') ||
    isUnsure.test(text) ||
    saysNone.test(text) ||
    (text.includes('不得处理成微弱氛围底音') && text.includes('发声结束立即恢复')) ||
    text.includes(advice);
  return isComplete ? text : `${text.replace(/[。；;\s]+$/, '')}；${guidance}`;
}
