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

/** What is chosen beside the words. What is left out counts as not chosen. */
export interface Looks extends Omit<StyleChoices, 'movementPrompt'> {
  prefixSuffix?: Partial<PrefixSuffix>;
  /** Its node keeps it for the next run; `functionPrompt` holds its words. */
  quickFunctionId?: string;
}

/** All that was chosen for one run, as the console or a node's card shows it. */
export interface RunWish {
  mode: NodeMode;
  modelId: string;
  taskType: TaskType | null;
  settings: GenerationConfig;
  /** The settings in one line. */
  paramsSummary?: string;
  looks?: Looks;
  /** The built-in tables when left out. */
  prompts?: PromptTables;

  /** As the editor holds them, with their mentions and capsules. */
  words: string;
  shots?: readonly StoryboardShot[];
  /** What the words may mention. */
  mentionItems?: readonly ReferenceMentionItem[];
  library?: readonly MentionableItem[];
  /** What the words mentioned a moment ago, where that is known. */
  mentionedAssets?: readonly MentionedAsset[];
  favorites?: readonly PromptFavorite[];
  /** The marketplace templates behind a reused recipe. */
  templateIds?: readonly string[];

  /** The nodes that were selected or are connected, in their order, groups included. */
  sources?: readonly CanvasNode[];
  /** The sources that are read as text. */
  texts?: readonly CanvasNode[];
  /** The references as the user sees them numbered, regions included. The words may add others. */
  images?: readonly ImageReference[];
  videos?: readonly MediaEntry[];
  audios?: readonly MediaEntry[];
  /** A film goes from its second picture to its first one. */
  isReversed?: boolean;
  /** Regions that the user has framed. They are among the images. */
  focusCrops?: readonly FocusCrop[];
  /** What a model is to make of the regions, where their numbers don't say enough. */
  regionHint?: string;

  /** Why the run can't be carried out here, in the user's words. */
  obstacle?: string;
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
