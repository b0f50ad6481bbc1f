import { getModelFileCapabilities } from '@/generation/catalogue/textModels/fileCapabilities';
import { transcribeInParts } from '@/models/transcription/transcribeInParts';
import { type OrderedQuestion, type Orders, orderAnalysis } from '../asking/orderAnswer';
import type { AnalysisDeps } from '../asking/requestAnalysisJson';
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

/** Functions that tests replace, such as drawing, which needs a page. */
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
  orders: Orders;
  progress(progress: ReverseProgress): void;
  log(stage: string, detail: string): void;
  tools: RunTools;
  deps: AnalysisDeps;
}

export interface SeenFilm {
  frames: readonly ExtractedFrame[];
  cuts: readonly number[];
  /** The quality of the frame at this index of the run's list. */
  quality(index: number): number;
}

export const askModel = (
  { deps, signal, orders }: Pick<FilmRun, 'deps' | 'signal' | 'orders'>,
  question: Omit<OrderedQuestion, 'signal'>,
): Promise<ModelAnswer> => orderAnalysis(orders, { ...question, signal }, deps);

/**
 * Answers a named question. A stored answer in the checkpoint is used first: it travels with the document to other
 * devices.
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
