import type { Payment } from '../transport/gateway';
import type { AudioSettings, GenerationConfig } from './generationConfig';
import type { ProviderId } from './modelConfig';
import type { TaskType } from './taskTypes';

/** A phase of a request that the user sees while no upstream task exists yet. */
export type GenerationPhase =
  /** References are being made reachable for the upstream; `total` counts only those that need it. */
  | { kind: 'upload'; done: number; total: number }
  /** Material that shows a real person is being reviewed. */
  | { kind: 'review' };

export type OnProgress = (percent: number) => void;
export type OnPhase = (phase: GenerationPhase) => void;

/** The way in which a task is asked for. Projects store these words, so they never change. */
export type PollType =
  | 'tavrel-video'
  | 'grok-video'
  | 'kling-text2video'
  | 'kling-image2video'
  | 'kling-omni-video'
  | 'kling-lip-sync'
  /** A picture, or sounds, of the maker's gateway. */
  | 'gateway-image'
  | 'gateway-audio'
  /** A picture of the product's draw path. */
  | 'draw-image'
  /** One picture with buttons; all pictures of an order. */
  | 'midjourney'
  | 'mj-imagine'
  | 'suno-music'
  | 'suno-lyrics';

/** The facts of a task that the runner stores, so that the task can be polled again after a restart. */
export interface StartedTask {
  pollType: PollType;
  taskType?: TaskType;
  model: string;
  apiEndpoint?: string;
  /** Whose key pays, where a model has several providers. */
  provider?: ProviderId;
}

export interface GenerationCallbacks {
  /** 0 to 100. */
  onProgress?: OnProgress;
  onPhase?: OnPhase;
  /** The upstream accepted the request, and the result arrives later. */
  onSubmitted?: () => void;
  onTaskStart?: (resultId: string, taskId: string, task: StartedTask) => void;
}

/**
 * The one request record of a generation. The task runner builds it for each result; every family reads the fields
 * that it needs and ignores the rest. It is never changed in place: a derived request is a copy.
 */
export interface GenerationParams
  extends ModelRoute,
    RunFields,
    ProviderFields,
    Partial<AudioSettings>,
    GenerationCallbacks {}

/** What a provider or an adapter is asked: who asks which model for what. Everything else may be missing. */
export type ModelRequest = Pick<GenerationParams, 'model' | 'prompt' | 'apiKey' | 'order'> &
  Partial<GenerationParams>;

interface ModelRoute extends Payment {
  /** The internal model id for videos; image runs carry the routed upstream id. */
  model: string;
  /** The upstream model id that the route chose. Only the audio family reads it. */
  apiModelId?: string;
  /** Base address of the provider; empty means the provider's own default. */
  apiEndpoint?: string;
  apiProvider?: string;
  /** The result node that is being filled; "-idx-" and a number follow for one slot of a multi-image node. */
  resultId?: string;
  debugRequestId?: string;
}

export interface ImageSettings {
  /** "1K", "2K", "4K". */
  imageSize?: string;
  width?: number;
  height?: number;
  quality?: string;
  hd?: boolean;
  chaos?: number;
  stylize?: number;
  weird?: number;
  loraStrength?: number;
}

/** The fields that the task runner sets from the run itself. */
interface RunFields extends ImageSettings {
  prompt: string;
  negativePrompt?: string;
  taskType?: TaskType;
  /** The reference images in the order in which they are sent: the first frame, then the last. */
  resolvedImages: string[];
  /** The display name of each reference image, by index. */
  referenceNames?: string[];
  referenceVideos?: string[];
  referenceAudios?: string[];
  /** The console's storyboard, whose record the console owns. */
  omniStoryboardShots?: readonly object[];
  audioSourceUrls?: string[];
  imageSourceUrls?: string[];
  /** Suno clip ids of the selected audio nodes. */
  audioSourceTrackIds?: string[];
  /** The edit mask of an image request. */
  mask?: string;
  /** "16:9", or "auto". */
  aspectRatio?: string;
  /** "720P", "1080P". */
  videoSize?: string;
  /** Seconds. */
  duration?: number;
  /** -1 means random. */
  seed?: number;
  format?: string;
  config?: GenerationConfig;
}

/** Fields that the family dispatchers set for the provider that they call; a run itself never carries them. */
interface ProviderFields {
  /** Seconds as text. */
  seconds?: string;
  /** In the upstream's own form: "1280x720", "16x9", "1024x1024". */
  size?: string;
  referenceImages?: string[];
  image?: string | string[];
  urls?: string[];
  images?: string[];
  /** Whether to make sound. Scripts may also say it in words, here and in the next two. */
  audio?: boolean | 'on' | 'off';
  sound?: boolean | 'on' | 'off';
  keepOriginalSound?: boolean | 'yes' | 'no';
  voiceIds?: string[];
  lipSync?: LipSyncChoice;
  mode?: 'std' | 'pro';
  cfgScale?: number;
  characterOrientation?: 'video' | 'image';
  referenceVideoType?: 'feature' | 'base';
  /** The shots of a storyboard, which go out one by one. */
  multiPrompt?: { index: number; prompt: string; duration: string }[];
  /** The references show a real person. */
  containsFace?: boolean;
  moderation?: string;
  n?: number;
  /** Total seconds of the reference videos. */
  inputVideoSeconds?: number;
  audioUrl?: string;
  template?: string;
  watermark?: boolean;
  temperature?: number;
}

export interface MidjourneyResult {
  taskId: string;
  buttons: unknown[];
}

/** The answer of an image or video run. Text runs answer their text, audio runs an audio result. */
export type GenerationResult = { url: string; midjourneyData?: MidjourneyResult } | { urls: string[] };

/** Which part of a sound is spoken, and when. Times are milliseconds; a volume of 1 keeps the level. */
export interface LipSyncSettings {
  soundStartTime: number;
  soundEndTime: number;
  soundInsertTime: number;
  soundVolume: number;
  originalAudioVolume: number;
}

/** The face that speaks, out of those that the session has found. */
export interface LipSyncChoice extends Omit<LipSyncSettings, 'soundEndTime'> {
  sessionId: string;
  faceId: string;
  /** Left out, the sound is heard to its end. */
  soundEndTime?: number;
  /** When the session has found its faces. */
  foundAt?: number;
}
