import { getModelFileCapabilities } from '@/generation/catalogue/textModels/fileCapabilities';
import { transcribeInParts } from '@/models/transcription/transcribeInParts';
import { type AnalysisDeps, type AnalysisQuestion, requestAnalysisJson } from '../asking/requestAnalysisJson';
import type { PromptReverseConfig } from '../config/config';
import type { ExtractedFrame, MediaBridge, MediaProbe } from '../media/bridge';
import { referenceImage, renderSheet, scoreFrameQuality } from '../media/sheets/drawFrames';
import type { ModelAnswer, PromptReverseCheckpoint, PromptReverseOptions } from '../records';
import type { ReverseProgress } from './runs';

const defaultTools = {
  renderSheet,
  referenceImage,
  quality: scoreFrameQuality,
  transcribe: transcribeInParts,
  supportsAudioInput: (model: string) => getModelFileCapabilities(model).supports.audio,
};

/** Drawing, which needs a page, and what else tests replace. */
export type RunTools = typeof defaultTools;
export type RunDeps = AnalysisDeps & Partial<RunTools>;

export const toolsOf = (deps: RunDeps): RunTools => ({ ...defaultTools, ...deps });

/** The analysis of one film, as all its stages see it. */
export interface FilmRun {
  cfg: PromptReverseConfig;
  options: PromptReverseOptions;
  media: MediaBridge;
  probe: MediaProbe;
  checkpoint: PromptReverseCheckpoint;
  saveCheckpoint(): void;
  signal: AbortSignal;
  progress(progress: ReverseProgress): void;
  log(stage: string, detail: string): void;
  tools: RunTools;
  deps: AnalysisDeps;
}

export interface SeenFilm {
  frames: readonly ExtractedFrame[];
  cuts: readonly number[];
  /** Of the frame at this place of the list. */
  quality(index: number): number;
}

export const askModel = (
  { deps, signal }: Pick<FilmRun, 'deps' | 'signal'>,
  question: AnalysisQuestion,
): Promise<ModelAnswer> => requestAnalysisJson({ signal, ...question }, deps);

/**
 * The answer to the question of this name, which is asked once: an answer outlives the run that paid for it. What
 * `ask` refuses isn't kept, so it should read the answer as well.
 */
export async function askOnce(
  { checkpoint: { aux }, saveCheckpoint }: Pick<FilmRun, 'checkpoint' | 'saveCheckpoint'>,
  name: string,
  ask: () => Promise<ModelAnswer>,
): Promise<ModelAnswer> {
  const kept = aux.answers?.[name];
  if (kept) return structuredClone(kept);
  const answer = await ask();
  aux.answers = { ...aux.answers, [name]: structuredClone(answer) };
  saveCheckpoint();
  return answer;
}
