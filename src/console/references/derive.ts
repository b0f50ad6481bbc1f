import { nodesById } from '@/canvas/model/nodeIndex';
import { type CanvasNode, isContent } from '@/canvas/model/records';
import { getCatalogModel } from '@/generation/catalogue/modelCatalog';
import { selectAudioModeSources } from '@/generation/launch/references/audioSources';
import { expandMentionedAssetReferences } from '@/generation/launch/references/runReferences';
import { inferTaskType } from '@/generation/rules/inferTaskType';
import type { TaskType } from '@/models/contract/taskTypes';
import type { LibraryItem } from '@/storage/library/records';
import type { ConsoleState } from '../records';
import { buildReferenceMentionItems, buildSeedAudioMentionItems } from './mentionItems';
import { type Pool, planBackupAdd, without } from './pool/rules';
import type { ByKind, ConsoleReferenceItem, MentionSources } from './records';
import { collectReferenceNodes } from './selection/collect';
import { buildReferenceItem, isPromptOnlyTextNode } from './selection/items';
import { byKind, countByKind, ofKind } from './selection/kinds';
import { droppedNotice, skippedNotice } from './selection/leftOut';
import {
  areAssetMentionsAllowed,
  imagesChooseTask,
  isSeedAudioActive,
  mentionableKinds,
  noKinds,
  readsSelectionItself,
  slotsOf,
  supportedReferenceKinds,
  type TaskChoice,
} from './selection/limits';
import { inManualOrder, type ManualOrder, sortIntoSlots } from './selection/slots';

/** All that the references of the next run follow from. */
export interface ReferenceInputs
  extends TaskChoice,
    Pool,
    Pick<ConsoleState, 'mentionedAssets' | 'focusCrops'> {
  sunoMode?: string;
  nodes: readonly CanvasNode[];
  selectedNodeIds: readonly string[];
  recentClickIds: string[];
  manualOrder: ManualOrder | null;
  libraryAssets: readonly LibraryItem[];
}

/** The task type that the model would run with so many references. */
export function taskTypeFor(choice: TaskChoice, counts: ByKind<number>): TaskType | null {
  const inferred = inferTaskType({
    ...choice,
    activeModel: getCatalogModel(choice.selectedModelId),
    selectedImageCount: counts.image,
    selectedVideoCount: counts.video,
    selectedAudioCount: counts.audio,
  });
  return inferred ?? choice.activeTaskType;
}

/** How many references the crops and the mentions add to these items. Nothing is sent twice, so nothing counts twice. */
function additionsTo(items: readonly ConsoleReferenceItem[], inputs: ReferenceInputs) {
  const known = new Set(items.flatMap(({ kind, url, nodeId }) => (kind === 'image' ? url : [url, nodeId])));
  const countNew = (keys: (string | undefined)[]) => {
    const before = known.size;
    for (const key of keys) if (key) known.add(key);
    return known.size - before;
  };
  const mentioned = areAssetMentionsAllowed(inputs) ? inputs.mentionedAssets : [];
  const crops = countNew(expandMentionedAssetReferences(inputs.focusCrops).map(crop => crop.imageUrl));
  const mentions = byKind(kind =>
    countNew(
      mentioned
        .filter(asset => (asset.kind ?? 'image') === kind)
        .map(asset => (kind === 'image' ? asset.imageUrl : (asset.nodeId ?? asset[`${kind}Url`]))),
    ),
  );
  return { crops, mentions };
}

function audioModeItems(selected: readonly CanvasNode[], inputs: ReferenceInputs): ConsoleReferenceItem[] {
  const { audioNodes, imageNodes } = selectAudioModeSources(selected.filter(isContent), inputs);
  const sources = new Set<CanvasNode>([...audioNodes, ...imageNodes]);
  return selected.flatMap(node => (sources.has(node) && buildReferenceItem(node)) || []);
}

function mentionSources(shown: readonly ConsoleReferenceItem[], inputs: ReferenceInputs): MentionSources {
  const assetMentionsEnabled = areAssetMentionsAllowed(inputs);
  const closed = {
    assetMentionsEnabled,
    mentionableAssets: [],
    mentionPickerAssets: [],
    canvasMentionItems: [],
  };
  if (!assetMentionsEnabled) return closed;
  if (isSeedAudioActive(inputs)) return { ...closed, canvasMentionItems: buildSeedAudioMentionItems(shown) };
  const accepted = mentionableKinds(inputs);
  const isAccepted = ({ type }: LibraryItem) => type !== 'text' && accepted[type];
  return {
    assetMentionsEnabled,
    mentionableAssets: inputs.libraryAssets.filter(asset => asset.type === 'image' || isAccepted(asset)),
    mentionPickerAssets: inputs.libraryAssets.filter(isAccepted),
    canvasMentionItems: buildReferenceMentionItems(shown, inputs.activeTaskType),
  };
}

/** From the selection and the pool to what the next run takes along. */
export function deriveReferences(inputs: ReferenceInputs) {
  const { nodes, selectedNodeIds, selectedModelId } = inputs;
  const byId = nodesById(nodes);
  const nodesOf = (ids: readonly string[]) => ids.flatMap(id => byId.get(id) ?? []);
  const selected = nodesOf(selectedNodeIds);
  const supportedKinds = supportedReferenceKinds(inputs);
  const slots = slotsOf(inputs.activeTaskType, selectedModelId);

  const region = collectReferenceNodes(selected, nodes).items.filter(item => supportedKinds[item.kind]);
  const candidates = [...selected, ...nodesOf(inputs.backupCandidateIds)];
  const collected = collectReferenceNodes(candidates, nodes, new Set(selectedNodeIds));
  const ordered = inManualOrder(collected.items, inputs.manualOrder);
  const slotted = readsSelectionItself(inputs) ? noKinds : supportedKinds;
  const sorted = sortIntoSlots(ordered, slots, slotted, inputs.pinnedBackupIds);
  const { mediaItems, backupItems } = sorted;
  const statusBarItems = inputs.activeMode === 'AUDIO' ? audioModeItems(selected, inputs) : mediaItems;

  const selectedCounts = countByKind(region);
  const offered = additionsTo(region, inputs);
  const offeredImages =
    selectedCounts.image + offered.crops + (imagesChooseTask(inputs) ? offered.mentions.image : 0);
  const added = additionsTo(statusBarItems, inputs);
  const activeCounts = byKind(kind => ofKind(mediaItems, kind).length + (kind === 'image' ? added.crops : 0));

  const withPool = byKind(kind => selectedCounts[kind] + ofKind(backupItems, kind).length);
  const mergedSlots = slotsOf(
    inputs.tabLocked ? inputs.activeTaskType : taskTypeFor(inputs, withPool),
    selectedModelId,
  );
  const freeSlots = byKind(kind => mergedSlots[kind] - activeCounts[kind]);

  return {
    supportedKinds,
    slots,
    /** Selected and pooled media, as they were found. */
    candidateItems: collected.items,
    mediaItems,
    backupItems,
    /** What the reference strip shows: the active references, or the sources of a sound. */
    statusBarItems,
    promptSourceItems: selected
      .filter(isPromptOnlyTextNode)
      .map(({ id, data }) => ({ nodeId: id, text: data.prompt ?? '' })),
    recentClickItems: nodesOf(without(inputs.recentClickIds, selectedNodeIds)).flatMap(
      node => buildReferenceItem(node) ?? [],
    ),
    /** The selected media of the kinds that the model takes, whether they have a slot or not. */
    regionNodeIds: region.map(item => item.nodeId),
    selectedCounts,
    /** What the task type is inferred from. */
    offeredCounts: { ...selectedCounts, image: offeredImages },
    /** The references in slots, with the focus crops. */
    activeCounts,
    /** What the prompt's mentions add to those. */
    mentionCounts: added.mentions,
    backupAddPlan: planBackupAdd(backupItems, selectedNodeIds, freeSlots),
    dropped: droppedNotice(sorted, slots),
    skipped: skippedNotice(collected, sorted),
    ...mentionSources(statusBarItems, inputs),
  };
}

export type References = ReturnType<typeof deriveReferences>;

/** All that a run would send, of each kind. */
export const sentCounts = ({ activeCounts, mentionCounts }: References): ByKind<number> =>
  byKind(kind => activeCounts[kind] + mentionCounts[kind]);
