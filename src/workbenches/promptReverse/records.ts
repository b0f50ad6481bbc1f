import type { PromptReverseSceneMode } from '@/platform/features/promptReverse/ruleLibrary';
import type { PromptReverseModels } from '@/platform/features/promptReverse/tuning';

/** A JSON object that a model has written. Any field may be missing or of any type, and unknown fields are kept. */
export type Fields = Record<string, unknown>;

export type ReverseMediaKind = 'image' | 'video';

/** The user's options for a run. */
export interface PromptReverseOptions {
  sceneMode: PromptReverseSceneMode;
  targetModel: string;
  subtitlesEnabled: boolean;
  /** A model that both analyses the material and writes the prompts, in place of the configured ones. */
  analysisModel?: string;
  /** Whether to analyse a film's music. A request has this field only when it is true, a film's result always. */
  bgmEnabled?: boolean;
}

export interface PromptReverseRequest {
  /** The node whose picture or film is analysed. */
  nodeId: string;
  mediaKind: ReverseMediaKind;
  options: PromptReverseOptions;
  /** The failed result of a film that this run goes on with. */
  resumeNodeId?: string;
  /** "error-card" when it comes from a failed result's card. */
  entry?: string;
}

export interface Interval {
  startMs: number;
  endMs: number;
}

export type Confidence = 'low' | 'medium' | 'high';

export interface MotionPhase {
  camera_movement: string;
  subject_movement: string;
  motion_evidence: string;
  start_ms: number;
  end_ms: number;
  confidence: Confidence;
  verified: boolean;
}

export interface SubtitleSegment {
  text: string;
  start_ms: number;
  end_ms: number;
  location: string;
  style: string;
  evidence: string;
}

/** One shot of a film, in the film's own time. Its fields come from models, so every reader must check them. */
export interface Storyboard extends Fields {
  number?: unknown;
  start_ms?: unknown;
  end_ms?: unknown;
  estimated_seconds?: unknown;
  shot_type?: unknown;
  view_angle?: unknown;
  camera_movement?: unknown;
  subject_movement?: unknown;
  motion_evidence?: unknown;
  /** The confidence in the older form, which has a single phase. */
  motion_confidence?: unknown;
  motion_phases?: unknown;
  action?: unknown;
  action_phases?: unknown;
  subjects?: unknown;
  scene?: unknown;
  visible_texts?: unknown;
  dialogue_segments?: unknown;
  /** The subtitles, if the user wanted them. */
  subtitles?: unknown;
  subtitle_uncertainties?: unknown;
  sound_effects?: unknown;
  environment_sounds?: unknown;
  audio_continuation?: unknown;
  audio_style?: unknown;
  audio_review_status?: unknown;
  bgm?: unknown;
  rendering_and_effects?: unknown;
  color_grading_and_filter?: unknown;
  aesthetic?: unknown;
  lighting?: unknown;
  lighting_profile?: unknown;
  performance_conflicts?: unknown;
}

export interface SourceGeometry {
  width: number;
  height: number;
  /** "16:9" */
  aspect_ratio: string;
  /** "横向" */
  orientation: string;
}

/** The analysis of a picture or a film. A picture has no storyboards. */
export interface Analysis extends Fields {
  duration_ms?: unknown;
  storyboards?: unknown;
  source_geometry?: unknown;
  has_audio?: unknown;
  subtitles_enabled?: unknown;
  subtitle_policy?: unknown;
  excluded_caption_texts?: unknown;
  subtitle_uncertainties?: unknown;
  warnings?: unknown;
  audio_review?: unknown;
  bgm_enabled?: unknown;
  lighting?: unknown;
  lighting_profile?: unknown;
}

export interface VoiceSegment {
  /** "dialogue", "narration", "singing" or "unknown" */
  type: string;
  /** "foreground", "background_singing" or "unknown" */
  source_role: string;
  text: string;
  start_ms: number;
  end_ms: number;
  speaker: string;
  voice_gender: string;
  tone: string;
  speech_rate: string;
  evidence?: string;
  audio_verified?: boolean;
}

export interface SoundEvent {
  kind: string;
  start_ms: number;
  end_ms: number;
  description: string;
}

export interface AudioReview {
  status: 'verified' | 'partial' | 'failed';
  segments: VoiceSegment[];
  speech_status: 'present' | 'absent' | 'uncertain';
  sound_events: SoundEvent[];
  audio_style: string;
  warnings: string[];
  model?: string;
}

/** The results of the audio stage, from which the prompts are written. */
export interface AudioRecord {
  has_audio: boolean | null;
  bgm_enabled: boolean;
  /** The confirmed segments; none when the review failed. */
  segments: VoiceSegment[];
  review?: AudioReview;
  bgm?: Fields;
}

/** A picture that a prompt may cite: a key frame, or the source picture itself. */
export interface PromptReference {
  /** "@【参考图1】" */
  token: string;
  /** "参考图1" */
  name: string;
  role: string;
  source: string;
  timestamp_ms: number;
}

export interface KeyframeReference extends PromptReference {
  /** The index among the extracted frames. */
  frameIndex: number;
  /** The picture as a data URL; empty for one from a checkpoint. */
  dataUrl: string;
  width: number;
  height: number;
  qualityScore: number;
}

/** A model's answer, as parsed JSON and as the original text. */
export interface ModelAnswer {
  json: Fields;
  raw: string;
}

export interface PromptStoryboard extends Fields {
  number?: unknown;
  start_ms?: unknown;
  end_ms?: unknown;
  estimated_seconds?: unknown;
  prompt?: unknown;
}

export type PromptVariant = 'pure' | 'referenced';

export interface PromptVersion {
  storyboards: PromptStoryboard[];
  /** The prompt for the node, with citations as "@【参考图1】". `shownPrompt` makes the node's text from this. */
  displayText: string;
}

export interface ImagePrompts {
  image: { prompt: string; displayText: string };
}

export type VideoPrompts = Record<PromptVariant, PromptVersion>;

export interface StageLogEntry {
  stage: string;
  /** The time since the analysis began. */
  atMs: number;
  detail: string;
}

interface ResultBase {
  version: 1;
  options: PromptReverseOptions;
  analysis: Analysis;
  ruleKey: string;
  ruleVersion: string;
  models: Partial<PromptReverseModels>;
  sourceNodeId?: string;
  finishedAt?: number;
}

export interface ImageReverseResult extends ResultBase {
  mediaKind: 'image';
  prompts: ImagePrompts;
  references: PromptReference[];
}

export interface StoredReference {
  name: string;
  role: string;
  /** The key frame's node. */
  nodeId: string | null;
  timestampMs: number;
  source: string;
}

export interface VideoReverseResult extends ResultBase {
  mediaKind: 'video';
  /** The prompts; null while only the analysis is ready. */
  prompts: VideoPrompts | null;
  references: StoredReference[];
  audio: {
    hasAudio: boolean | null;
    review: AudioReview | null;
    segments: VoiceSegment[];
    transcriptionModel: string | null;
  };
  /** The sound's record that the prompts were written from, for writing them anew. */
  adapterAudio?: AudioRecord;
  stageLog: StageLogEntry[];
}

/** A finished result, stored as JSON in the node's `promptReverse`. */
export type PromptReverseResult = ImageReverseResult | VideoReverseResult;

export interface CheckpointKeyframe {
  name: string;
  role: string;
  source: string;
  timestamp_ms: number;
  frameIndex: number;
  width: number;
  height: number;
  qualityScore: number;
  /** The stored picture's address, never a data URL; null when storing failed. */
  path: string | null;
}

/** A finished analysis, from which the prompts can be written. */
export interface FinishedAnalysis {
  bgmEnabled: boolean;
  analysis: Analysis;
  audio: AudioRecord;
  segments: VoiceSegment[];
  transcriptionModel: string | null;
  rawAnalysis: string;
}

/** All paid answers of a film's run, stored as JSON in the result node's `promptReverseCheckpoint`. */
export interface PromptReverseCheckpoint {
  /** The film's address: the checkpoint is of no use for another film. */
  videoUrl: string;
  options: PromptReverseOptions;
  keyframes: CheckpointKeyframe[];
  windowsTotal: number;
  /** The windows' answers, by `intervalKey`. */
  windows: Record<string, ModelAnswer>;
  shots: Record<string, ModelAnswer>;
  aux: {
    /** The answers to single questions on movement and sound, by the question's name. */
    answers?: Record<string, ModelAnswer>;
    motion?: ModelAnswer;
    performance?: ModelAnswer;
  };
  analysis?: FinishedAnalysis;
}
