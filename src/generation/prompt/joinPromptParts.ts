export interface PromptParts {
  /** The text of connected text nodes. */
  leadingPrompt?: string;
  prefixPrompt?: string;
  suffixPrompt?: string;
  /** The style text. */
  additionalPrompt?: string;
}

const endsInPunctuation = /[,，.。!！?？;；:：、…]$/;

/** Models that read settings as flags at the end of the words. */
const takesFlags = (modelId: string) =>
  modelId === 'parlo-youchuan-v82-sp' || modelId.startsWith('midjourney-');

/** The words of a prompt, and the flags that the user has typed behind them. */
export function splitFlags(modelId: string, prompt: string): [words: string, flags: string] {
  const start = takesFlags(modelId) ? prompt.search(/(?<!\S)--[a-z]/i) : -1;
  return start < 0 ? [prompt, ''] : [prompt.slice(0, start).trimEnd(), prompt.slice(start)];
}

/** As below, with the flags behind all the rest, which they would swallow. */
export function joinForModel(modelId: string, typed: string, parts: PromptParts): string {
  const [words, flags] = splitFlags(modelId, typed);
  return [joinPromptParts(words, parts), flags].filter(Boolean).join(' ');
}

/** The prompt that a model gets: upstream text on lines of its own, then prefix, prompt, suffix and style. */
export function joinPromptParts(basePrompt: string, parts: PromptParts = {}): string {
  let own = '';
  for (const part of [parts.prefixPrompt, basePrompt, parts.suffixPrompt, parts.additionalPrompt]) {
    const text = part?.trim();
    if (!text) continue;
    own = own ? `${own}${endsInPunctuation.test(own) ? '' : ','} ${text}` : text;
  }
  return [parts.leadingPrompt?.trim(), own].filter(Boolean).join('\n');
}
