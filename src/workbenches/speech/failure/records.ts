import type { TtsPageId } from '../records';

/** The work during which a failure happened. */
export interface SpeechFailureContext {
  page: TtsPageId;
  /** "generate", "preview", "clone", "design", "list", … */
  action: string;
  modelId?: string;
  modelName?: string;
  mode?: string;
  /** "音色：…" */
  params?: readonly string[];
  startedAt?: number;
}

/** A page's last failure. One without a raw text is a hint: something is missing. */
export interface SpeechFailure {
  title: string;
  raw?: string;
  /** Advice. It shows in a dialog of its own. */
  solution?: string;
  context?: SpeechFailureContext;
}
