import type { Options } from 'react-markdown';
import remarkCjkFriendly from 'remark-cjk-friendly';
import remarkGfm from 'remark-gfm';

interface Piece {
  type: string;
  value?: string;
  children?: Piece[];
}

const lineBreak = /^<br\s*\/?>$/i;

/** Inside a table there is no other way to begin a new line. */
function breakLines(piece: Piece): void {
  for (const child of piece.children ?? []) {
    if (child.type === 'html' && lineBreak.test(child.value ?? '')) child.type = 'break';
    breakLines(child);
  }
}

/**
 * Markdown as it is written in Chinese: "3~5 秒，共 2~3 镜" strikes nothing out, and stars stand beside Chinese punctuation
 * without a blank.
 */
export const markdownExtensions: NonNullable<Options['remarkPlugins']> = [
  [remarkGfm, { singleTilde: false }],
  remarkCjkFriendly,
  () => breakLines,
];
