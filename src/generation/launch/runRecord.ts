import type { MentionedAsset } from '@/canvas/model/mentions/records';
import type { NodeMode } from '@/canvas/model/records';
import type { AudioSettings, KlingSettings } from '@/models/contract/generationConfig';
import type { TaskType } from '@/models/contract/taskTypes';
import type { CameraSettings } from '../prompt/records';
import type { AudioSourceFields, ImageReference } from './references/records';

/**
 * The recipe of a run, as each of its result nodes keeps it. A request is built from this record alone, so that the
 * node can run again whatever the console shows by then. What is empty is left out.
 */
export type RunNodeData = PromptFields &
  ReferenceFields &
  Partial<AudioSourceFields> &
  ModeParams & {
    mode: NodeMode;
    /** The internal model id. */
    apiModel: string;
    modelName?: string;
    taskType?: TaskType;
    seed?: number;
    /** Positions in `refImages`. */
    firstFrameIndex?: number;
    lastFrameIndex?: number;
    multiImageFusion?: boolean;
    /** The parameters as the console's chip worded them. */
    paramsSummary?: string;
  };

type PromptFields = {
  /** As it is sent. In a text node the answer takes its place. */
  prompt: string;
  /** What a text run sent. */
  sentPrompt?: string;
  /** As the user typed it. */
  originalPrompt?: string;
  mentionedAssets?: Readonly<MentionedAsset>[];
  /** The text nodes that the prompt came from. */
  promptSourceNodeIds?: string[];
  /** The marketplace templates that went into the run. */
  mktTemplateIds?: string[];
  prefixPrompt?: string;
  suffixPrompt?: string;
  cameraSettings?: Partial<CameraSettings>;
  filmFilter?: string;
  filmFilterName?: string;
  style?: string;
  styleName?: string;
  viewMode?: string;
  viewModeName?: string;
  videoMovementShot?: object;
  omniStoryboardShots?: readonly object[];
};

/** The lists that begin with "api" hold what is sent, where that isn't what is shown. */
type ReferenceFields = {
  references?: ImageReference[];
  refImage?: string;
  refImages?: string[];
  refNodeIds?: string[];
  apiRefImages?: string[];
  apiReferenceNames?: string[];
  refVideos?: string[];
  refVideoNodeIds?: string[];
  apiRefVideos?: string[];
  refAudios?: string[];
  refAudioNodeIds?: string[];
  apiRefAudios?: string[];
  /** The channel to which the hosted copies in those lists belong. */
  apiRefChannel?: string;
};

/** The settings of a run, under the names that nodes use. */
export type ModeParams = Partial<AudioSettings> &
  Partial<Omit<KlingSettings, 'klingSound' | 'klingVoiceIds' | 'klingCfgScale' | 'klingNegativePrompt'>> & {
    count?: number;
    aspectRatio?: string;
    imageSize?: string;
    quality?: string;
    hd?: boolean;
    chaos?: number;
    stylize?: number;
    weird?: number;
    loraStrength?: number;
    width?: number;
    height?: number;
    duration?: number;
    videoSize?: string;
    sound?: KlingSettings['klingSound'];
    voiceIds?: string[];
    cfgScale?: number;
    negativePrompt?: string;
    seedanceContainsFace?: boolean;
  };
