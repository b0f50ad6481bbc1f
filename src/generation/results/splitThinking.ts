/** A reasoning that is still being written has no end yet; its tag may not even be complete. */
const thinkingBlock = /<think(?:\s[^>]*)?>(.*?)(<\/think>|$)|(<think(?:\s[^>]*)?$)/gs;

/** Some gateways leave the opening mark out. Without text behind it, the closing one is a slip. */
const unopened = /^((?:(?!<think[\s>]).)*)<\/think>(?=\s*\S)/is;

/** Takes a model's reasoning out of its answer. */
export function splitThinking(said = ''): { reasoning: string; answer: string; hasThinking: boolean } {
  const text = said.replace(unopened, '<think>$1</think>');
  const blocks = [...text.matchAll(thinkingBlock)];
  const reasoning = blocks
    .map(([, inside, , brokenTag]) => inside ?? brokenTag)
    .join('')
    .trim();
  const answer = text
    .replace(thinkingBlock, '')
    .replace(/<\/think>/gi, '')
    .trimStart();
  return { reasoning, answer, hasThinking: reasoning !== '' || blocks.some(([, , end]) => !end) };
}
