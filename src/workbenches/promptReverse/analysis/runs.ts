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
  /** The text on the result's node. */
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
  /** The picture as a JPEG data URL, upright and without metadata. */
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
  /** An earlier run's checkpoint, from `readCheckpoint`. The run itself drops the parts that no longer hold. */
  checkpoint?: PromptReverseCheckpoint;
  /** Called at the start, and after every paid answer. */
  onCheckpoint(checkpoint: PromptReverseCheckpoint): void;
  /** Stores the key frames and answers their addresses in order; null for one that couldn't be stored. */
  onKeyframesReady(references: KeyframeReference[]): Promise<(string | null)[]>;
  /** Called with the finished analysis, and awaited before the prompts are written. */
  onAnalysisReady(analysis: Analysis): Promise<void> | void;
}

export interface VideoRunResult {
  analysis: Analysis;
  prompts: VideoPrompts;
  references: KeyframeReference[];
  ruleKey: string;
  ruleVersion: string;
  models: Pick<PromptReverseModels, 'vision' | 'text'>;
  /** "fallback" means that the studio wrote the prompts itself, since the model's answer couldn't be used. */
  promptSource: 'adapter' | 'fallback';
  rawAnalysis: string;
  rawAdapter: string;
  stageLog: StageLogEntry[];
  audio: { review: AudioReview | null; segments: VoiceSegment[]; transcriptionModel: string | null };
  /** The sound's record that the prompts were written from. */
  adapterAudio: AudioRecord;
}

export type RunImage = (run: ImageRun, deps?: AnalysisDeps) => Promise<ImageRunResult>;
export type RunVideo = (run: VideoRun, deps?: RunDeps) => Promise<VideoRunResult>;
