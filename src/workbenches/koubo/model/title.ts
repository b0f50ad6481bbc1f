import { piecesOf, sentencesOf } from '@/common/speechText';

const longestTitle = 20;

/** A title for a text without one: its first sentence, or what fits of it without breaking a word. */
export function titleOfScript(text: string): string {
  const first = sentencesOf(text)
    .map(sentence => sentence.replace(/[。！？!?；;.\s]+$/, '').trim())
    .find(Boolean);
  if (!first) return '';
  let title = '';
  for (const piece of piecesOf(first)) {
    if ([...title, ...piece].length > longestTitle) break;
    title += piece;
  }
  return title.trim() || [...first].slice(0, longestTitle).join('');
}
