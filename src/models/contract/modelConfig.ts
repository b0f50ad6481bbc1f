import type { NodeMode } from '@/canvas/model/records';
import type { TaskType } from './taskTypes';

export type ProviderId = 'tavrel' | 'parlo' | 'volcengine' | 'midjourney' | 'qwen-tts' | 'cosyvoice-tts';

/** One generative model: who serves it, what it can do, and which choices the console offers for it. */
export interface ModelConfig
  extends ReferenceOptions,
    FrameOptions,
    DurationOptions,
    ImageOptions,
    SoundOptions {
  /** The internal id, unique in the registry. */
  id: string;
  name: string;
  mode: NodeMode;
  icon?: string;
  /** The text colour of the picker's entry. */
  color?: string;
  /** Who can run the model, the preferred one first. Without `apiModelId` the provider takes the internal id. */
  providers?: Partial<Record<ProviderId, { apiModelId?: string }>>;
  capabilities?: readonly TaskType[];
  /** Run through the gateway's task API, with that model's own parameter schema. */
  videoSupplier?: 'runninghub';
  imageSupplier?: 'runninghub';
  /** Replace the model's own lists for one task type; an empty list takes the choice away. */
  taskTypeOverrides?: Partial<Record<TaskType, TaskTypeOverride>>;
  /** Characters. */
  promptMin?: number;
  promptMax?: number;
  /** The task that the model runs when a single picture is given. */
  onePictureTask?: TaskType;
  /** Set where the seconds of the reference films are part of the price. */
  pricedInput?: PricedInput;
  /** Tasks whose result has the shape of their picture, whatever ratio was chosen. */
  locksRatio?: readonly TaskType[];
  sends?: readonly VideoField[];
  /** Each shot has its own words and length. */
  takesStoryboard?: boolean;
  /** Where the maker's gateway has portraits and hosted references registered for the model. */
  referenceChannel?: string;
  hidden?: boolean;
  /** Only a tool can run it: as a model of its own it makes nothing. */
  toolOnly?: boolean;
  description?: string;
  usageTips?: readonly string[];
}

/** Fields that some video models take beside the prompt, the frame and the pictures. */
export type VideoField =
  | 'taskType'
  | 'duration'
  | 'seed'
  | 'referenceVideos'
  | 'referenceAudios'
  | 'audio'
  | 'sound'
  | 'negativePrompt'
  | 'voiceIds'
  | 'containsFace'
  | 'keepOriginalSound'
  | 'characterOrientation';

/** How the seconds of reference films count for the price. */
export interface PricedInput {
  /** The number of clips that count for the price, from the first on. */
  maxClips?: number;
  /** A single clip that can't be measured leaves the price open. */
  requireAll?: boolean;
}

/** The fields that every video model has to state, since they have no default. */
export interface VideoModelConfig extends ModelConfig {
  /** The fields that the model's requests carry: no other is ever sent. Without a list, its adapter chooses them. */
  sends: readonly VideoField[] | undefined;
  promptMax: number | undefined;
  onePictureTask: TaskType | undefined;
  pricedInput: PricedInput | undefined;
}

export interface TaskTypeOverride {
  /** The model's own name for the task. */
  label?: string;
  supportedDurations?: readonly number[];
  defaultDuration?: number;
  supportedRatios?: readonly string[];
  defaultRatio?: string;
  supportedSizes?: readonly string[];
  defaultSize?: string;
  supportsSound?: boolean;
  promptMax?: number;
  /** References, where the task takes another number than with most models. */
  minImages?: number;
  maxImages?: number;
  maxVideos?: number;
  maxAudios?: number;
}

interface ReferenceOptions {
  /** The reference inputs in the console. The values with "FirstLast" offer a first and a last frame. */
  referenceImageType?:
    | 'none'
    | 'single'
    | 'multiRef'
    | 'singleOrFirstLast'
    | 'firstLast'
    | 'multiRefOrFirstLast';
  maxReferenceImages?: number;
  maxReferenceVideos?: number;
  maxReferenceAudios?: number;
  /** Pictures and films share their slots, where a film goes along. */
  maxImagesPlusVideos?: number;
  supportsMultiReference?: boolean;
  /** Allows reference videos, also those of the type "base". */
  supportsReferenceVideo?: boolean;
  supportsReferenceAudio?: boolean;
  /** Images, videos and audios together. */
  supportsMixedReference?: boolean;
  /** "IMG2VID" takes references of every kind: the model has no other task for them. */
  mixesInImageTask?: boolean;
  /** The task menu names the most pictures of a task, but any number of them fits. */
  fitsAnyCount?: boolean;
  /** Offers the switch that marks references as showing a real face. */
  supportsRealPersonFace?: boolean;
}

interface FrameOptions {
  supportedRatios?: readonly string[];
  defaultRatio?: string;
  ratioDisplayFormat?: 'ratio_colon';
  ratioApiFormat?: 'aspect_ratio' | 'ratio_string' | 'resolution';
  supportedSizes?: readonly string[];
  defaultSize?: string;
  /** "quality-ratio" leaves the ratio to the upstream while the size is "auto". */
  sizeDisplayFormat?: 'resolution' | 'dimension' | 'quality-ratio';
  sizeApiFormat?: 'resolution';
  /** Free width and height. */
  supportsCustomDimensions?: boolean;
  /** Offers native 2K output. */
  supportsHd?: boolean;
}

interface DurationOptions {
  /** Seconds. */
  supportedDurations?: readonly number[];
  defaultDuration?: number;
  /** The duration is not offered for choice. */
  isDurationFixed?: boolean;
}

interface ImageOptions {
  supportedQualities?: readonly string[];
  defaultQuality?: string;
  supportedMjParams?: readonly ('chaos' | 'stylize' | 'weird')[];
  supportsLoraStrength?: boolean;
  /** Images per run, whatever the console's count says. */
  fixedImageCount?: number;
  supportedModes?: readonly ('std' | 'pro')[];
  defaultMode?: 'std' | 'pro';
}

interface SoundOptions {
  supportsSound?: boolean;
  supportsVoice?: boolean;
  supportsKeepOriginalSound?: boolean;
  supportsCharacterOrientation?: boolean;
}
