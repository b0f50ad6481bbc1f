import type { CanvasNode } from '@/canvas/model/records';
import { isUsableText } from '@/common/texts';
import { getCatalogModel } from '../catalogue/modelCatalog';
import { describeMissingPrompt } from '../checks/missingPrompt';
import { orderRunSourceIds } from '../launch/references/runReferences';
import { sentReferences, shotsOf } from '../launch/references/sentReferences';
import { builtInPromptTables } from '../prompt/builtInOptions';
import { joinPromptParts } from '../prompt/joinPromptParts';
import { composeStylePrompt, hasPromptDecorations } from '../prompt/stylePrompt';
import { collectMarketplaceTemplateIds, distinctIds } from '../prompt/templateIds';
import { settleTask } from './lacks';
import { buildRunNodeData, framesFirst, referencedNodeIds } from './record';
import type { RunPlan, RunWish } from './records';
import { describeRegions } from './regions';
import { describeLost, nameReferences } from './words';

const noLook = {
  cameraSettings: undefined,
  filmFilter: undefined,
  style: undefined,
  viewMode: undefined,
  quickFunctionId: undefined,
  functionPrompt: undefined,
  focusCrops: undefined,
  regionHint: undefined,
};

/** Choices are kept while the present mode or model hides them. They must not reach a paid prompt unseen. */
function withoutHiddenChoices(wish: RunWish): RunWish {
  const { activeMode: mode } = wish;
  return {
    ...wish,
    omniStoryboardShots: shotsOf(wish),
    ...((mode === 'TEXT' || mode === 'AUDIO') && noLook),
    ...(mode === 'AUDIO' && { prefixSuffix: undefined }),
  };
}

/**
 * What a run with these choices orders, or what it lacks. Only reads: whatever shows a run and whatever starts one asks
 * here.
 */
export function planRun(shown: RunWish, nodes: readonly CanvasNode[]): RunPlan {
  const wish = withoutHiddenChoices(shown);
  const { activeMode: mode, selectedModelId, config, libraryAssets = [], selectedNodes = [] } = wish;
  const prompts = wish.prompts ?? builtInPromptTables;
  const {
    words,
    texts,
    mentionedAssets,
    selected,
    references: shownReferences,
  } = sentReferences(wish, nodes);
  const references = { ...shownReferences, images: framesFirst(shownReferences.images, wish) };
  const { text, lost } = nameReferences(words, references, mentionedAssets);

  const additionalPrompt = [
    composeStylePrompt({ ...wish, prompts }),
    wish.regionHint || describeRegions(references.images, wish.focusCrops),
  ]
    .filter(Boolean)
    .join(', ');
  const looks = joinPromptParts('', { ...wish.prefixSuffix, additionalPrompt });
  const promptSourceNodeIds = texts.map(({ id }) => id);
  const run = {
    ...wish,
    prompts,
    finalPrompt: joinPromptParts(text, { ...wish.prefixSuffix, additionalPrompt }),
    omniStoryboardShots: wish.omniStoryboardShots?.map(shot => ({ ...shot, looks })),
    modelName: getCatalogModel(selectedModelId)?.name ?? selectedModelId,
    references,
    mentionedAssets,
    promptSourceNodeIds,
    promptTemplateIds: collectMarketplaceTemplateIds(words, {
      entries: libraryAssets.filter(({ type }) => type === 'text'),
      favorites: wish.mktFavorites,
    }),
  };

  const missingPrompt = describeMissingPrompt({
    ...wish,
    sunoMode: config.sunoMode,
    selectedAudioNodes: selected.filter(({ data }) => data.audio && !data.video),
    hasPromptText: words !== '',
    hasSupplement:
      hasPromptDecorations({ ...wish, ...wish.prefixSuffix }) || isUsableText(wish.functionPrompt),
  });
  const takesMedia = mode === 'IMAGE' || mode === 'VIDEO';
  const lack =
    wish.obstacle ?? missingPrompt ?? (takesMedia ? describeLost(lost, wish.activeTaskType) : undefined);
  const asShown = buildRunNodeData({ ...run, effectiveTaskType: wish.activeTaskType ?? undefined }, nodes);
  const settled = lack === undefined ? settleTask(asShown, config) : { lacks: [lack] };
  return {
    ...settled,
    record:
      !settled.taskType || settled.taskType === asShown.taskType
        ? asShown
        : buildRunNodeData({ ...run, effectiveTaskType: settled.taskType }, nodes),
    references,
    sourceIds: orderRunSourceIds(
      {
        referenceNodeIds: referencedNodeIds(references),
        promptSourceNodeIds,
        cropSourceIds: wish.focusCrops?.flatMap(crop => crop.sourceNodeId ?? []),
        candidateSourceIds: distinctIds(selectedNodes.map(({ id }) => id)),
      },
      nodes,
    ),
  };
}
