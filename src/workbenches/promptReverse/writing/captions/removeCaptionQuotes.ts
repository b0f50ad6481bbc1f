import { escapeRegExp } from '@/common/texts';
import type { Analysis } from '../../records';
import { quotePattern } from '../quotes';
import { captionTexts, comparable, isMarkedAsNoCaption } from './captionTexts';

const note = '(?:\\s*(?:（[^（）\\n]*）|\\([^()\\n]*\\)))?';
const screenLabel = `(?:画面文字|画面中的文字|屏幕文字|可见文字|叠加文字|画面字幕|标题文字)${note}\\s*[：:]`;
/** Labels that end the passage on words in the picture. */
const otherLabel = `(?:对白与旁白|对白/旁白|对白|旁白|演唱与歌词|演唱/歌词|演唱|歌词|人声|音效|环境声|音频风格|BGM|场景|商品文字|包装文字|渲染与滤镜|运镜|主体运动)${note}\\s*[：:]`;

const lastPlace = (text: string, label: string): number =>
  [...text.matchAll(new RegExp(label, 'gi'))].at(-1)?.index ?? -1;

/** Whether a text ends within a passage on words in the picture. */
function isAfterScreenLabel(before: string): boolean {
  const cell = (/[^\n|]*$/.exec(before)?.[0] ?? '').replace(quotePattern, '');
  const screen = lastPlace(cell, screenLabel);
  return screen >= 0 && screen > lastPlace(cell, otherLabel);
}

/** A quote with the note behind it and the punctuation before the next one. */
const quoteWithNote = new RegExp(`(${quotePattern.source})(${note})(?:[、，,]|；(?=[“‘"]))?`, 'g');

/** Finds a caption's words without quotation marks, up to the end of their clause. */
function unquotedCaption(text: string): RegExp {
  const words = [...text]
    .filter(character => /[\p{L}\p{N}]/u.test(character))
    .map(escapeRegExp)
    .join('[\\s，,、]*');
  return new RegExp(
    `(${screenLabel}(?:[^。；;\\n|]*[：:，,、\\s])?)${words}(${note})(?=[。；;\\n|]|$)`,
    'giu',
  );
}

/** Removes captions from a prompt's passages on words in the picture. Quoted speech stays. */
export function removeCaptionQuotes(prompt: string, analysis: Analysis): string {
  const captions = captionTexts(analysis).filter(text => comparable(text) !== '');
  if (captions.length === 0) return prompt;
  const known = new Set(captions.map(comparable));
  let text = prompt.replace(quoteWithNote, (whole, quote: string, remark: string, place: number) => {
    const isCaption = known.has(comparable(quote)) && !isMarkedAsNoCaption(remark);
    return isCaption && isAfterScreenLabel(prompt.slice(0, place)) ? '' : whole;
  });
  for (const caption of captions) {
    text = text.replace(unquotedCaption(caption), (whole, before: string, remark: string) =>
      isMarkedAsNoCaption(remark) || !isAfterScreenLabel(before) ? whole : before,
    );
  }
  return text
    .replace(new RegExp(`${screenLabel}[\\s，,、]*(?=[。；;\\n|]|$)`, 'gi'), '')
    .replace(/。{2,}/g, '。');
}
