import { hasNodeContent } from '@/canvas/model/nodeContent';
import type { CanvasNodeData } from '@/canvas/model/records';
import { templateIdsOf } from '@/canvas/model/templateProvenance';
import { buildPanoramaCropHint } from '@/canvas/nodes/focus/cropHint';
import { runRecordOf } from '@/canvas/nodes/run/runFacts';
import type { ParamsContext } from '@/console/model/records';
import { summarizeParams } from '@/console/model/summary';
import type { CatalogModel } from '@/generation/catalogue/modelCatalog';
import type { RegenerateRequest } from '@/generation/launch/events';
import { snapshotModeParams, videoResolutionOf } from '@/generation/launch/modeParams';
import { decorationFields, decorationTemplateIds } from '@/generation/launch/runRecord';
import { mentionedNodesOf } from '@/generation/prompt/mentionedNodes';
import type { PrefixSuffix, PromptTables, StyleChoices } from '@/generation/prompt/records';
import { joinToToken, referenceDefaultName } from '@/generation/prompt/referenceTokens';
import { composeWorkbenchPrompt } from '@/generation/prompt/workbenchPrompt';
import { getSnapshotParamFlags } from '@/generation/rules/modelParams';
import { shotMovementText } from '@/generation/shots/movementText';
import type { CardState } from '../records';
import { listImages } from '../state/readCardNode';
import { tokenizeCardPrompt } from '../state/references';
import { isFromWordsAlone } from '../state/taskType';

/** The references that a run sends: none that the model can't take, and no pictures for a task of words alone. */
export const sentCounts = ({
  counts,
  taskType,
}: Pick<CardState, 'counts' | 'taskType'>): CardState['counts'] =>
  isFromWordsAlone(taskType) ? { ...counts, image: 0 } : counts;

export function paramsContextOf(
  card: Pick<CardState, 'counts' | 'taskType'>,
  model: CatalogModel,
): ParamsContext {
  return { model, activeTaskType: card.taskType, counts: sentCounts(card) };
}

/** Those of the card's choices that its mode takes. */
export function decorationsOf(
  { mode, choices, videoMovementShot }: Pick<CardState, 'mode' | 'choices' | 'videoMovementShot'>,
  functionPrompt?: string,
): StyleChoices & Partial<PrefixSuffix> {
  const { prefixSuffix, ...looks } = choices;
  if (mode === 'AUDIO') return {};
  if (mode === 'TEXT') return prefixSuffix;
  return {
    ...prefixSuffix,
    ...looks,
    // A quick function takes the place of the view.
    ...(functionPrompt && { functionPrompt, viewMode: 'none' }),
    movementPrompt: mode === 'VIDEO' ? shotMovementText(videoMovementShot).trim() : '',
  };
}

/** The typed prompt, with each mention as the model counts its reference. */
function numberMentions(card: CardState): string {
  const { assetRefs, mentionItems, refs } = card;
  const beforeConnected = listImages(card).length - refs.references.length;
  const beforeLibrary = beforeConnected - assetRefs.length;
  const tokens = new Map<string | undefined, string>();
  for (const [index, { assetId }] of assetRefs.entries())
    tokens.set(assetId, referenceDefaultName('image', beforeLibrary + index));
  for (const { id, kind, refIndex } of mentionItems)
    tokens.set(id, referenceDefaultName(kind, kind === 'image' ? beforeConnected + refIndex : refIndex));
  return tokenizeCardPrompt(card.prompt.trim(), card)
    .map(({ text, mentionAssetId }) => tokens.get(mentionAssetId) ?? text)
    .reduce(joinToToken, '');
}

export interface CardRun {
  nodeId: string;
  data: CanvasNodeData;
  card: CardState;
  model: CatalogModel;
  prompts: PromptTables;
  functionPrompt?: string;
}

/** An empty node takes the result itself; one that has a result gets a new node beside it. */
export function buildCardRequest({
  nodeId,
  data,
  card,
  model,
  prompts,
  functionPrompt,
}: CardRun): RegenerateRequest {
  const { mode, refs, config, taskType } = card;
  const [runInPlace, sent] = [!hasNodeContent(data), sentCounts(card)];
  const ownText = mode === 'TEXT' && !runInPlace ? data.prompt?.trim() : undefined;
  const basePrompt = numberMentions(card);
  const {
    prefixPrompt = '',
    suffixPrompt = '',
    movementPrompt = '',
    ...looks
  } = decorationsOf(card, functionPrompt);
  const composed = composeWorkbenchPrompt({
    basePrompt,
    prefixPrompt,
    suffixPrompt,
    prompts,
    ...looks,
    movementPrompt: basePrompt.includes(movementPrompt) ? '' : movementPrompt,
    upstreamPrefix: [refs.prefixPrompt, ownText].filter(Boolean).join('\n'),
  });
  const lastRun = runRecordOf(data);
  const ofLastDecorations = decorationTemplateIds(prompts, lastRun);
  const videoSize = videoResolutionOf(model.id, config);
  return {
    sourceNodeId: nodeId,
    runInPlace,
    references: sent.image > 0 ? listImages(card) : [],
    refVideos: sent.video > 0 ? refs.refVideos : [],
    refVideoNodeIds: sent.video > 0 ? refs.refVideoNodeIds : [],
    refAudios: sent.audio > 0 ? refs.refAudios : [],
    refAudioNodeIds: sent.audio > 0 ? refs.refAudioNodeIds : [],
    promptSourceNodeIds: [...refs.textRefs.map(text => text.nodeId), ...(ownText ? [nodeId] : [])],
    overrideData: {
      ...snapshotModeParams(mode, { ...config, videoSize }, getSnapshotParamFlags(model.id, taskType)),
      ...decorationFields({
        ...looks,
        prompts,
        prefixSuffix: { prefixPrompt, suffixPrompt },
        reusedTemplateIds: templateIdsOf(data)?.filter(id => !ofLastDecorations.includes(id)),
      }),
      prompt: [composed, sent.image > 0 && buildPanoramaCropHint(card.focusCrops)].filter(Boolean).join(', '),
      originalPrompt: card.prompt.trim(),
      mentionedNodes: mentionedNodesOf(card.prompt, card.mentionItems),
      apiModel: model.id,
      workbenchModel: model.id,
      modelName: model.name,
      mode,
      taskType: taskType ?? undefined,
      seed: config.seed === -1 ? undefined : config.seed,
      paramsSummary: summarizeParams(paramsContextOf(card, model), config) || undefined,
    },
  };
}
