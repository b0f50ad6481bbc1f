import type { Context2D } from '../../model/canvas2d';

const ideograph = String.raw`\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}`;
const opening = '“‘（《「『【';
const closing = '，。、！？；：”）》」』】…';

/** Lines break after blanks and beside Chinese or Japanese signs. Marks stay with words that they enclose or end. */
const breakPoints = new RegExp(
  String.raw`(?<=\s)|(?:(?<=[${ideograph}${closing}])|(?<![${opening}(])(?=[${ideograph}]))(?![${closing}’ー,.!?)\s])`,
  'u',
);

const loneCharacter = new RegExp(String.raw`^\p{sc=Han}[${closing}]*$`, 'u');

/** A Chinese line reads best when it ends with a clause, if one ends in its last third. */
function endOfClause(line: string): number {
  const end = line.search(/(?<=[，。、！？；：])[^，。、！？；：”’）》」』】]*$/);
  return end >= (line.length * 2) / 3 ? end : line.length;
}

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
  const fits = (line: string) => ctx.measureText(line.trimEnd()).width <= maxWidth;
  function wrap(paragraph: string): string[] {
    const lines: string[] = [];
    let line = '';
    for (const piece of paragraph.trim().replace(/\s+/g, ' ').split(breakPoints)) {
      while (line && !fits(line + piece)) {
        const end = endOfClause(line);
        lines.push(line.slice(0, end).trimEnd());
        line = line.slice(end).trimStart();
      }
      line += piece;
    }
    // One character alone on the last line looks lost: it takes its neighbour along.
    const [, above, neighbour] = /^(.{3,})(\p{sc=Han})$/u.exec(lines.at(-1) ?? '') ?? [];
    if (above && loneCharacter.test(line)) return [...lines.slice(0, -1), above.trimEnd(), neighbour + line];
    return [...lines, line];
  }
  return text.trim().split(/\r?\n/).flatMap(wrap).join('\n');
}
