import type { PromptReverseModels } from '@/platform/features/promptReverse/tuning';
import type { Orders } from '../asking/orderAnswer';
import type { AnalysisDeps } from '../asking/requestAnalysisJson';
import type { PromptReverseConfig } from '../config/config';
import type { MediaBridge } from '../media/bridge';
import type {
  Analysis,
  AudioRecord,
  AudioReview,
  KeyframeReference,
  PromptReverseCheckpoint,
  PromptReverseOptions,
  StageLogEntry,
  VideoPrompts,
  VoiceSegment,
} from '../records';
import type { RunDeps } from './filmRun';

export interface ReverseProgress {
  stage: 'preparing' | 'frames' | 'visual' | 'audio' | 'prompts';
  /** Stands on the result's node. */
  label: string;
  detail: string;
  completed?: number;
  total?: number;
}

interface RunBase {
  options: PromptReverseOptions;
  cfg: PromptReverseConfig;
  signal: AbortSignal;
  orders: Orders;
  onProgress(progress: ReverseProgress): void;
}

export interface ImageRun extends RunBase {
  /** JPEG, upright and without the file's own facts. */
  imageDataUrl: string;
  width: number;
  height: number;
}

export interface ImageRunResult {
  analysis: Analysis;
  prompt: string;
  displayText: string;
  ruleKey: string;
  ruleVersion: string;
  models: Pick<PromptReverseModels, 'vision' | 'text'>;
  rawAnalysis: string;
  rawAdapter: string;
}

export interface VideoRun extends RunBase {
  /** The address by which the checkpoint knows the film. */
  videoUrl: string;
  media: MediaBridge;
  /** As `readCheckpoint` gives it. The run itself leaves out what no longer holds. */
  checkpoint?: PromptReverseCheckpoint;
  /** Called at the start, and whenever something was paid for. */
  onCheckpoint(checkpoint: PromptReverseCheckpoint): void;
  /** Answers the stored address of each picture, in order; null for one that couldn't be stored. */
  onKeyframesReady(references: KeyframeReference[]): Promise<(string | null)[]>;
  /** Is awaited before the prompts are written. */
  onAnalysisReady(analysis: Analysis): Promise<void> | void;
}

export interface VideoRunResult {
  analysis: Analysis;
  prompts: VideoPrompts;
  references: KeyframeReference[];
  ruleKey: string;
  ruleVersion: string;
  models: Pick<PromptReverseModels, 'vision' | 'text'>;
  /** "fallback": written here, since the model's answer couldn't be used. */
  promptSource: 'adapter' | 'fallback';
  rawAnalysis: string;
  rawAdapter: string;
  stageLog: StageLogEntry[];
  audio: { review: AudioReview | null; segments: VoiceSegment[]; transcriptionModel: string | null };
  /** What the prompts were written from. */
  adapterAudio: AudioRecord;
}

export type RunImage = (run: ImageRun, deps?: AnalysisDeps) => Promise<ImageRunResult>;
export type RunVideo = (run: VideoRun, deps?: RunDeps) => Promise<VideoRunResult>;
