import { withoutUndefined } from '@/canvas/model/nodeData';
import type { CanvasNodeData } from '@/canvas/model/records';
import { templateIdsOf } from '@/canvas/model/templateProvenance';
import { getCatalogModel } from '../../catalogue/modelCatalog';
import { isTaskType } from '../../catalogue/taskTypeTable';
import type { RunNodeData } from '../../records';
import { getNodeMode } from '../../rules/nodeModels';
import type { RegenerateRequest } from '../events';
import { modeParamNames } from '../modeParams';

type Field = keyof RunNodeData;

/** What only the console sets. A recipe from a node's card shows none of it, so none of it may be sent with one. */
const consoleFields: Field[] = [
  'seed',
  'omniStoryboardShots',
  'videoMovementShot',
  'lipSync',
  'mentionedAssets',
  'firstFrameIndex',
  'lastFrameIndex',
  'paramsSummary',
  'prefixPrompt',
  'suffixPrompt',
  'cameraSettings',
  'filmFilter',
  'filmFilterName',
  'style',
  'styleName',
  'viewMode',
  'viewModeName',
];

const sharedFields: Field[] = [
  'count',
  'originalPrompt',
  'mentionedNodes',
  'promptSourceNodeIds',
  'multiImageFusion',
  'references',
  'refNodeIds',
  'refVideos',
  'refVideoNodeIds',
  'refAudios',
  'refAudioNodeIds',
];

/** A node keeps its name for its model, unless that tells of the special-price model that stepped in last time. */
export function modelNameFor(data: CanvasNodeData, modelId: string): string {
  const ownName = data.apiModel === modelId && !data.lowCostFallbackReason && data.modelName;
  return ownName || getCatalogModel(modelId)?.name || modelId;
}

/**
 * The recipe that a request means: the node's, with what the request brings laid over it. Fields of the node that it
 * doesn't take are undefined. Nothing for a node that no model made.
 */
export function readRecipe(data: CanvasNodeData, request: RegenerateRequest): RunNodeData | undefined {
  const { overrideData = {}, runInPlace } = request;
  const apiModel = (overrideData.apiModel ?? data.apiModel)?.trim();
  if (!apiModel || apiModel === 'Asset') return undefined;
  // A node of lyrics is a text, though a sound model made it.
  const mode = overrideData.mode ?? getCatalogModel(apiModel)?.mode ?? getNodeMode(data);
  const isNewRecipe = overrideData.apiModel !== undefined && overrideData.prompt !== undefined;
  const own = [...consoleFields, ...modeParamNames(mode)].map(field => [
    field,
    isNewRecipe ? undefined : data[field],
  ]);
  // Who runs a node in place has just written its prompt; otherwise that may be the last run's answer.
  const sent = typeof data.sentPrompt === 'string' && !runInPlace ? data.sentPrompt : data.prompt;
  const { sourceNodeId, overrideData: _, runInPlace: __, ...lists } = request;
  const recipe: RunNodeData = {
    ...Object.fromEntries([...own, ...sharedFields.map(field => [field, data[field]])]),
    mktTemplateIds: templateIdsOf(data),
    taskType: isTaskType(data.taskType) ? data.taskType : undefined,
    modelName: modelNameFor(data, apiModel),
    ...overrideData,
    ...withoutUndefined(lists),
    prompt: overrideData.prompt ?? sent ?? '',
    mode,
    apiModel,
  };
  // A request that brings no images means none, not those of the last run.
  const refImages = lists.refImages ?? lists.references?.map(({ imageUrl }) => imageUrl) ?? data.refImages;
  return {
    ...recipe,
    refImages,
    // Earlier versions stored the seconds as text.
    duration: Number.parseFloat(String(recipe.duration)) || undefined,
  };
}
