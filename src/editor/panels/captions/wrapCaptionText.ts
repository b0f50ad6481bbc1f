import type { Context2D } from '../../model/canvas2d';

const ideograph = String.raw`\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}`;
const opening = '“‘（《「『【';
const closing = '，。、！？；：”）》」』】…';

/** After a blank, and on both sides of a Chinese or Japanese character. Marks stay with what they enclose or end. */
const breakPoints = new RegExp(
  String.raw`(?<=\s)|(?:(?<=[${ideograph}${closing}])|(?<![${opening}(])(?=[${ideograph}]))(?![${closing}’ー,.!?)\s])`,
  'u',
);

/** The context has the caption's font. A word that is wider than a line stays whole. */
export function wrapCaptionText({
  ctx,
  text,
  maxWidth,
}: {
  ctx: Pick<Context2D, 'measureText'>;
  text: string;
  maxWidth: number;
}): string {
  function wrap(paragraph: string): string[] {
    const lines: string[] = [];
    let line = '';
    for (const piece of paragraph.trim().replace(/\s+/g, ' ').split(breakPoints)) {
      if (line && ctx.measureText((line + piece).trimEnd()).width > maxWidth) {
        lines.push(line.trimEnd());
        line = '';
      }
      line += piece;
    }
    return [...lines, line];
  }
  return text.trim().split(/\r?\n/).flatMap(wrap).join('\n');
}
