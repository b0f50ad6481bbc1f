import type { Orders } from '../asking/orderAnswer';
import type { PromptReverseConfig } from '../config/config';
import type { Analysis, AudioRecord, PromptReference, PromptReverseOptions, VideoPrompts } from '../records';

export interface StageInput {
  /** The analysis. It gets a warning when the studio had to write a film's prompts itself. */
  analysis: Analysis;
  options: PromptReverseOptions;
  cfg: PromptReverseConfig;
  signal: AbortSignal;
  orders: Orders;
}

export interface ImageStageResult {
  prompt: string;
  /** The prompt as the node shows it. */
  displayText: string;
  ruleKey: string;
  ruleVersion: string;
  rawAdapter: string;
}

export interface VideoStageInput extends StageInput {
  references: readonly PromptReference[];
  audio: AudioRecord;
  log?: (stage: string, detail: string) => void;
}

export interface VideoStageResult {
  prompts: VideoPrompts;
  ruleKey: string;
  ruleVersion: string;
  promptSource: 'adapter' | 'fallback';
  rawAdapter: string;
}
