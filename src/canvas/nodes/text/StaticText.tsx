import { createElement, memo, type ReactNode } from 'react';
import { readMarkdown, type TextBlock, type TextRun } from './markdown';
import styles from './text.module.css';

function showRun({ text, bold, italic, source }: TextRun): ReactNode {
  const className = [bold && styles.bold, italic && styles.italic, source && styles.token]
    .filter(Boolean)
    .join(' ');
  return className ? createElement('span', { className }, text) : text;
}

/** Children that are spread need no keys; an empty line keeps its height by its break. */
const line = (tag: string, runs: TextRun[]) =>
  runs.length > 0 ? createElement(tag, null, ...runs.map(showRun)) : createElement(tag, null, <br />);

function showBlock(block: TextBlock): ReactNode {
  if (block.kind === 'divider') return <hr />;
  if (block.kind === 'paragraph') return line('p', block.runs);
  if (block.kind === 'heading') return line(`h${block.level}`, block.runs);
  const items = block.items.map(runs => line('li', runs));
  return block.kind === 'bullets'
    ? createElement('ul', null, ...items)
    : createElement('ol', { start: block.start }, ...items);
}

/** A text as the editor shows it, without the editor. */
export const StaticText = memo(function StaticText({ markdown }: { markdown: string }) {
  return createElement('div', { className: styles.content }, ...readMarkdown(markdown).map(showBlock));
});
