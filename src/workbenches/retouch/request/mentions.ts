import type { PromptToken } from '@/console/prompt/text/tokens';

const mention = /@参考图(\d+)/g;

const referenceName = (index: number) => `参考图${index + 1}`;

/** The words by which a prompt mentions the reference at this index. */
export const referenceMentionLabel = (index: number) => `@${referenceName(index)}`;

export function tokenizeReferenceMentions(prompt: string, referenceCount: number): PromptToken[] {
  const tokens: PromptToken[] = [];
  const plain = (start: number, end: number) => {
    if (start < end)
      tokens.push({ text: prompt.slice(start, end), isMention: false, matched: true, start, end });
  };
  let last = 0;
  for (const { 0: text, 1: digits, index: start } of prompt.matchAll(mention)) {
    const end = start + text.length;
    const number = Number(digits);
    plain(last, start);
    tokens.push({
      text,
      isMention: true,
      start,
      end,
      mentionName: text.slice(1),
      matched: number >= 1 && number <= referenceCount,
      mentionAssetId: String(number),
    });
    last = end;
  }
  plain(last, prompt.length);
  return tokens;
}

/** Adjusts a prompt after a reference was removed: the later ones have moved up. */
export const removeReferenceMention = (prompt: string, index: number): string =>
  prompt.replace(mention, (text, digits) => {
    const number = Number(digits);
    if (number === index + 1) return '';
    return number > index + 1 ? referenceMentionLabel(number - 2) : text;
  });

/** The references that the prompt's picker offers. */
export const referenceItems = (images: readonly string[]) =>
  images.map((imageUrl, index) => ({
    id: String(index + 1),
    name: referenceName(index),
    displayName: referenceName(index),
    previewUrl: imageUrl,
    imageUrl,
    searchText: `${referenceName(index)} ${index + 1}`,
  }));
