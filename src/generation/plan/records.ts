import type { MentionedAsset, ReferenceMentionItem } from '@/canvas/model/mentions/records';
import type { CanvasNode, FocusCrop, NodeMode } from '@/canvas/model/records';
import type { GenerationConfig } from '@/models/contract/generationConfig';
import type { TaskType } from '@/models/contract/taskTypes';
import type { LibraryItem } from '@/storage/library/records';
import type { ImageReference, MediaEntry } from '../launch/references/records';
import type { PrefixSuffix, PromptTables, StyleChoices } from '../prompt/records';
import type { RunNodeData } from '../records';
import type { StoryboardShot } from '../shots/records';
import type { RunReferences } from './record';

/** All that was chosen for one run, as the console or a node's card shows it. What is left out counts as not chosen. */
export interface RunWish extends Omit<StyleChoices, 'movementPrompt'> {
  activeMode: NodeMode;
  selectedModelId: string;
  activeTaskType: TaskType | null;
  config: GenerationConfig;
  /** Positions in the reference images; 0 and 1 when left out. */
  firstFrameIndex?: number | null;
  lastFrameIndex?: number | null;
  paramsSummary?: string;
  /** Its node keeps it for the next run; `functionPrompt` holds its words. */
  quickFunctionId?: string;

  /** As the editor holds it, with its mentions and capsules. */
  prompt: string;
  prefixSuffix?: Partial<PrefixSuffix>;
  /** The built-in tables when left out. */
  prompts?: PromptTables;
  omniStoryboardShots?: readonly StoryboardShot[];

  /** In the order of selection, groups included. */
  selectedNodes?: readonly CanvasNode[];
  /** The selected nodes that are read as text. */
  textNodes?: readonly CanvasNode[];
  /** The active reference images in the order of the strip, focus crops included. */
  orderedReferenceItems?: readonly ImageReference[];
  refVideoEntries?: readonly MediaEntry[];
  refAudioEntries?: readonly MediaEntry[];
  /** Regions that the user has framed. They are among the images. */
  focusCrops?: readonly FocusCrop[];
  /** What a model is to make of them, where their numbers don't say enough. */
  regionHint?: string;

  mentionedAssets?: readonly MentionedAsset[];
  canvasMentionItems?: readonly ReferenceMentionItem[];
  libraryAssets?: readonly MentionableItem[];
  reusedTemplateIds?: readonly string[];
  mktFavorites?: readonly PromptFavorite[];

  /** Why it can't be carried out here, in the user's words. */
  obstacle?: string;

  /** Asked before several videos are paid for. Without it, the page's own confirm dialog asks. */
  confirmVideoCount?(count: number): Promise<boolean>;
}

/** What a wish comes to. */
export interface RunPlan {
  /** Kept in the result's node. The request is made from it alone. */
  record: RunNodeData;
  /** Why it can't run, in the user's words. An empty text needs no telling. */
  lacks: readonly string[];
  /** What is sent beside the words, as the model counts it. */
  references: RunReferences;
  /** The nodes from which the result is connected, in the order in which they are sent. */
  sourceIds: readonly string[];
}

/** What the words may mention of the library. A saved text has a prompt instead of a medium. */
export type MentionableItem = Pick<LibraryItem, 'id' | 'name' | 'type' | 'url' | 'sourceTemplateId'> &
  Partial<Pick<LibraryItem, 'prompt'>>;

/** What a run reads of a favourite from the plaza. */
export interface PromptFavorite {
  template_id?: string | null;
  type_slug?: string | null;
  prompt?: string | null;
}
