import type { MentionMap } from '../../script/plainScript';
import type { ReferenceItem } from '../seed/records';

/** The names of the references in the text, by kind and place. */
export const labelsOf = (items: readonly ReferenceItem[]): string[] =>
  items.map(({ kind }, at) => (kind === 'image' ? '图片1' : `音频${at + 1}`));

export function mentionMapOf(items: readonly ReferenceItem[]): MentionMap {
  const labels = labelsOf(items);
  return Object.fromEntries(items.map(({ id }, at) => [id, `@${labels[at]}`]));
}
