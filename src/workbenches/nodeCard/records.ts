import type { MediaKind } from '@/canvas/model/originality/records';
import type { CardAsset, FocusCrop, NodeMode } from '@/canvas/model/records';
import type { TimeRange } from '@/common/bridge/mediaOpsApi';
import type { OptionChoices } from '@/console/options/records';
import type { CatalogModel } from '@/generation/catalogue/modelCatalog';
import type { CollectedReferences } from '@/generation/launch/references/records';
import type { ReferenceMentionCandidate } from '@/generation/prompt/workbenchMentions';
import type { StoryboardShot } from '@/generation/shots/records';
import type { GenerationConfig } from '@/models/contract/generationConfig';
import type { TaskType } from '@/models/contract/taskTypes';

/** What a card holds itself. The prompt reaches the node a moment after the typing. */
export interface CardEdits {
  prompt: string;
  activeQuickFunctionId: string | null;
  videoMovementShot: StoryboardShot | null;
  manualTaskType: TaskType | null;
  taskTypeLocked: boolean;
}

/** Of a node that edits or extends a piece of a video. */
export interface CardClip {
  kind: 'reshoot' | 'extend';
  /** The piece, once it is cut. */
  url: string | undefined;
  /** The whole video. */
  source: string;
  sourceNodeId: string | undefined;
  sourceName: string | undefined;
  range: TimeRange | undefined;
}

/** What a card reads from its node and from all that feeds it. */
export interface CardNode {
  mode: NodeMode;
  models: CatalogModel[];
  model: CatalogModel | undefined;
  pinnedTaskType: TaskType | undefined;
  clip: CardClip | undefined;
  choices: OptionChoices;
  /** Without the images that a crop replaces, and with the clip in place of connected videos. */
  refs: CollectedReferences;
  assetRefs: CardAsset[];
  focusCrops: FocusCrop[];
  incomingSources: string[];
  /** The canvas references by the names that the prompt calls them. */
  mentionItems: ReferenceMentionCandidate[];
  /** Of the kinds that the model takes. A crop counts with its original. */
  counts: Record<MediaKind, number>;
}

export interface CardState extends CardEdits, CardNode {
  /** The task that is shown, priced and run. */
  taskType: TaskType | null;
  mentionsEnabled: boolean;
  config: GenerationConfig;
}

/** One undo step. */
export type WorkbenchSnapshot = CardEdits &
  Pick<CardState, 'config' | 'choices' | 'assetRefs' | 'focusCrops' | 'incomingSources'> & {
    apiModel: string | undefined;
  };
