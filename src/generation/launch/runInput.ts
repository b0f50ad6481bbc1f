import type { MentionedAsset, ReferenceMentionItem } from '@/canvas/model/mentions/records';
import type { CanvasNode, NodeMode } from '@/canvas/model/records';
import type { GenerationConfig } from '@/models/contract/generationConfig';
import type { TaskType } from '@/models/contract/taskTypes';
import type { LibraryItem } from '@/storage/library/records';
import type { PrefixSuffix, PromptTables, StyleChoices } from '../prompt/records';
import type { ShotMovementFields, StoryboardShot } from '../shots/records';
import type { ImageReference, MediaEntry } from './references/records';

/** What the console shows at the moment when the user presses run. What is left out counts as not chosen. */
export interface RunInput extends Omit<StyleChoices, 'movementPrompt'> {
  activeMode: NodeMode;
  selectedModelId: string;
  activeTaskType: TaskType | null;
  config: GenerationConfig;
  /** Positions in the reference images; 0 and 1 when left out. */
  firstFrameIndex?: number | null;
  lastFrameIndex?: number | null;
  paramsSummary?: string;

  /** As the editor holds it, with its mentions and capsules. */
  prompt: string;
  prefixSuffix?: Partial<PrefixSuffix>;
  /** The built-in tables when left out. */
  prompts?: PromptTables;
  videoMovementShot?: ShotMovementFields | null;
  omniStoryboardShots?: readonly StoryboardShot[];

  /** In the order of selection, groups included. */
  selectedNodes?: readonly CanvasNode[];
  /** The selected nodes that are read as text. */
  textNodes?: readonly CanvasNode[];
  /** The active reference images in the order of the strip, focus crops included. */
  orderedReferenceItems?: readonly ImageReference[];
  refVideoEntries?: readonly MediaEntry[];
  refAudioEntries?: readonly MediaEntry[];
  focusCropSourceNodeIds?: readonly string[];
  focusCropDirective?: string;

  mentionedAssets?: readonly MentionedAsset[];
  canvasMentionItems?: readonly ReferenceMentionItem[];
  libraryAssets?: readonly LibraryItem[];
  reusedTemplateIds?: readonly string[];
  mktFavorites?: readonly PromptFavorite[];

  /** Asked before several videos are paid for. Without it, the page's own confirm dialog asks. */
  confirmVideoCount?(count: number): Promise<boolean>;
}

/** What a run reads of a favourite from the plaza. */
export interface PromptFavorite {
  template_id?: string | null;
  type_slug?: string | null;
  prompt?: string | null;
}
