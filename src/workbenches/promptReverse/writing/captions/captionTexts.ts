import { isRecord } from '@/common/isRecord';
import { recordsIn, textOf, textsIn } from '../../model/values';
import type { Analysis, Storyboard } from '../../records';
import { holdsNearly } from './similarity';

const notSubtitle = /非字幕|不是字幕|不属于字幕|non[- ]?subtitles?/gi;
const subtitle = /字幕|subtitles?|closed captions?|lyrics?/i;
/** Labels of text on filmed things. Such text is no caption, even if somebody reads it out. */
const belongsToThing = /商品文字|包装文字|产品文字|品牌|商标|logo|招牌|店招|路牌|门牌|水印|台标|吊牌/i;
const liesOverPicture = /底部|下方|左下|右下|叠加|叠字|悬浮|bottom|overlay/i;

export const isMarkedAsNoCaption = (label: string): boolean =>
  label.search(notSubtitle) >= 0 || belongsToThing.test(label);

const speaksOfSubtitle = (label: string): boolean => subtitle.test(label.replace(notSubtitle, ''));

/** A text reduced to letters and digits in lower case, for comparisons. */
export const comparable = (text: string): string =>
  text
    .normalize('NFKC')
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]/gu, '');

/** Whether a text in the picture is a caption: marked as one, or a repetition of the speech. */
export function isCaptionText(visible: unknown, { dialogue_segments: segments }: Storyboard): boolean {
  const { purpose, location, type, text } = isRecord(visible) ? visible : { text: visible };
  const label = [purpose, location, type].map(textOf).join(' ');
  if (speaksOfSubtitle(label)) return true;
  if (isMarkedAsNoCaption(label)) return false;
  const shown = comparable(textOf(text));
  if (shown === '') return false;
  const { length } = [...shown];
  const mayDiffer = length >= 6 && liesOverPicture.test(label);
  const tolerance = Math.min(3, Math.floor(length / 3));
  return recordsIn(segments).some(segment => {
    if (segment.type === 'unknown' || segment.type === 'none') return false;
    const said = comparable(textOf(segment.text) || textOf(segment.original_text));
    if (said === shown || (length >= 2 && said.includes(shown))) return true;
    const limits = {
      least: Math.max(4, length - tolerance),
      most: length + tolerance,
      ratio: 0.75,
      block: 3,
    };
    return mayDiffer && holdsNearly(said, shown, limits);
  });
}

/** All captions in the film, each once. */
export function captionTexts(analysis: Analysis): string[] {
  const found = recordsIn(analysis.storyboards).flatMap(shot => {
    const visible = Array.isArray(shot.visible_texts) ? shot.visible_texts : [];
    const captions = visible.filter(text => isCaptionText(text, shot));
    return [
      ...captions.map(text => textOf(isRecord(text) ? text.text : text)),
      ...recordsIn(shot.subtitles).map(({ text }) => textOf(text)),
    ];
  });
  return [...new Set([...textsIn(analysis.excluded_caption_texts), ...found.filter(Boolean)])];
}
