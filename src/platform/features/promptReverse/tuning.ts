/** The numbers of a prompt-reverse run. Times are in milliseconds unless a name says seconds. */
export const promptReverseTuning = {
  timeoutMs: {
    text: 120_000,
    visual: 360_000,
    batch: 120_000,
    fallback: 240_000,
    aux: 180_000,
    prompt: 240_000,
    asr: 120_000,
  },
  temperature: { image: 0.15, video: 0.05, aux: 0, adapter: 0.45 },
  maxAttempts: { image: 2 },
  frames: {
    max: 32,
    min: 8,
    intervalSeconds: 0.75,
    windowSeconds: 8,
    maxBatches: 8,
    perBatch: 4,
    scaleMax: 1280,
    sheetJpegQuality: 0.8,
  },
  sceneCut: { minScore: 0.05, maxScore: 0.18, peakRatio: 0.7, minGapMs: 650 },
  asrLanguage: 'zh',
};

export type PromptReverseTuning = typeof promptReverseTuning;

/** Which models look, write, listen and transcribe. */
export const promptReverseModels = {
  vision: 'gemini-3.1-pro-preview',
  text: 'gemini-3.1-pro-preview',
  audio: 'gemini-3.5-flash',
  asr: 'whisper-large',
};

export type PromptReverseModels = typeof promptReverseModels;
