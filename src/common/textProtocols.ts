/** How a text model is spoken to. */
export const textModelApis = ['openai-chat', 'gemini', 'anthropic', 'openai-responses'] as const;
export type TextModelApi = (typeof textModelApis)[number];

/** How much a model may think, from none to the most. */
export const reasoningEfforts = ['off', 'minimal', 'low', 'medium', 'high', 'xhigh'] as const;
export type ReasoningEffort = (typeof reasoningEfforts)[number];
