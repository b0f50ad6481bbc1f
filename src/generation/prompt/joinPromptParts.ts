export interface PromptParts {
  /** The text of connected text nodes. */
  leadingPrompt?: string;
  prefixPrompt?: string;
  suffixPrompt?: string;
  /** The style text. */
  additionalPrompt?: string;
}

const endsInPunctuation = /[,，.。!！?？;；:：、…]$/;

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
