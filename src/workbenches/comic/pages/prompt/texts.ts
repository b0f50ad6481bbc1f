import { endsSentence } from '@/common/speechText';

/** A text without the blanks and punctuation around it, which would double up in a sentence. */
export const clean = (text: string | undefined | null): string =>
  (text ?? '').replace(/^[\s。；，]+|(?<![\s。；，])[\s。；，]+$/gu, '');

/** With a full stop, unless the words end a sentence themselves: the model draws what it reads. */
export const asSentence = (words: string): string =>
  endsSentence(words) || /…\p{P}*$/u.test(words) ? words : `${words}。`;

/** "场景：海边。", or nothing. */
export function labelled(label: string, text: string | undefined): string {
  const words = clean(text);
  return words && asSentence(`${label}：${words}`);
}

export const joinLines = (lines: readonly (string | false | undefined)[]): string =>
  lines.filter(Boolean).join('\n');
