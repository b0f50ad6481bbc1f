import { nodesById } from '@/canvas/model/nodeIndex';
import { resolveNodeParamOverrides, seedParameters } from '@/canvas/model/nodeParameters';
import {
  type CanvasConnection,
  type CanvasNode,
  type CanvasNodeData,
  isContent,
  type NodeMode,
} from '@/canvas/model/records';
import type { GenerationConfig } from '@/models/contract/generationConfig';
import type { TaskType } from '@/models/contract/taskTypes';
import { resolveModelRoute } from '@/models/definitions/modelRoutes';
import { getCatalogModel } from '../catalogue/modelCatalog';
import { buildGenerationConfig, type ConfigSources } from '../catalogue/settings/buildGenerationConfig';
import { readModelSettings, readToolbarSettings } from '../catalogue/settings/savedSettings';
import { buildConsoleQuoteRequest } from '../prices/quotes/buildQuoteItem';
import type { QuoteItem } from '../prices/quotes/records';
import { joinPromptParts } from '../prompt/joinPromptParts';
import { followMentionedNodes, mentionedNodesOf } from '../prompt/mentionedNodes';
import { listReferenceMentionCandidates, resolvePromptMentions } from '../prompt/workbenchMentions';
import { readNodePromptText } from '../prompt/workbenchPrompt';
import { clampVideoConfigToModel, getSnapshotParamFlags, getTaskTypeOverride } from '../rules/modelParams';
import { getNodeMode, getPinnedTaskType } from '../rules/nodeModels';
import { getVideoEditImageRange } from '../rules/referenceLimits';
import { inferTaskOf, listMissingInputs, type TaskInputs } from './checkRun';
import type { RegenerateRequest } from './events';
import { snapshotModeParams, videoResolutionOf } from './modeParams';
import { collectNodeReferences } from './references/collectReferences';
import type { CollectedReferences } from './references/records';
import { modelNameFor } from './regenerate/storedRecipe';
import { videoQuotePolicy } from './videoSeconds';

type Snapshot = NonNullable<RegenerateRequest['overrideData']>;

/** What the price table is asked for one run. */
export interface CostKey {
  modelId: string;
  altModelId: string;
  taskType?: TaskType;
  duration?: number;
  resolution?: string;
  quality?: string;
}

/** A node that can run as it is configured, without the console or its card. */
export interface RunnableNode {
  snapshot: Snapshot;
  refs: CollectedReferences;
  config: GenerationConfig;
  cost: CostKey;
}

export type GenerationSnapshot = RunnableNode | { error: string };

type ModelMemory = Pick<ConfigSources, 'savedSettings' | 'historyEntry'>;

export const loadModelMemory = (mode: NodeMode, modelId: string): ModelMemory => ({
  savedSettings: readToolbarSettings() ?? undefined,
  historyEntry: readModelSettings(modelId, mode),
});

/** The task of a node's last run, if its present model can do that. */
export function restoreSnapshotTaskType(data: CanvasNodeData, modelId: string): TaskType | undefined {
  return getCatalogModel(modelId)?.capabilities.find(taskType => taskType === data.taskType);
}

const countsOf = ({ references, refVideos, refAudios }: CollectedReferences) => ({
  images: references.length,
  videos: refVideos.length,
  audios: refAudios.length,
});

function chooseTaskType(data: CanvasNodeData, inputs: Omit<TaskInputs, 'taskType'>): TaskType | undefined {
  if (inputs.mode === 'TEXT') return undefined;
  const kept = getPinnedTaskType(data) ?? restoreSnapshotTaskType(data, inputs.modelId);
  // A picture that was connected after a run from words alone is meant to be used.
  const ignoresImages = (kept === 'TXT2IMG' || kept === 'TXT2VID') && inputs.counts.images > 0;
  return kept && !ignoresImages ? kept : (inferTaskOf({ ...inputs, taskType: kept }) ?? undefined);
}

function describeReshootProblem(modelId: string, images: number): string | undefined {
  const model = getCatalogModel(modelId);
  const { min, max } = getVideoEditImageRange(modelId);
  if (images >= min && images <= max) return undefined;
  return `「${model?.name ?? modelId}」视频重拍需要 ${min}-${max} 张参考图，当前 ${images} 张`;
}

/** The recipe with which a node would run now, or why it can't. Only reads. */
export function buildGenerationSnapshot(canvas: {
  nodeId: string;
  nodes: readonly CanvasNode[];
  connections: readonly CanvasConnection[];
  loadMemory?: typeof loadModelMemory;
}): GenerationSnapshot {
  const { nodeId, nodes, connections, loadMemory = loadModelMemory } = canvas;
  const node = nodesById(nodes).get(nodeId);
  if (!node || !isContent(node)) return { error: '节点已不存在' };
  const { data } = node;
  const modelId = data.workbenchModel || data.apiModel;
  if (!modelId) return { error: '未选择生成通道' };
  const model = getCatalogModel(modelId);
  const mode = model?.mode ?? getNodeMode(data);

  const foldStacks = { maxImages: model?.config.maxReferenceImages };
  const refs = collectNodeReferences(nodeId, nodes, connections, { foldStacks });
  const candidates = listReferenceMentionCandidates(refs);
  const typed = readNodePromptText(data);
  const originalPrompt = followMentionedNodes(typed, data.mentionedNodes, candidates).trim();
  if (!originalPrompt && !refs.prefixPrompt) return { error: '未填写描述' };

  const counts = countsOf(refs);
  const inputs = { mode, modelId, counts, hasPromptInput: true };
  const taskType = chooseTaskType(data, inputs);
  const [missing] = listMissingInputs({ ...inputs, taskType });
  const error =
    missing ?? (taskType === 'VIDEO_EDIT' ? describeReshootProblem(modelId, counts.images) : undefined);
  if (error) return { error };

  const overrides = { ...resolveNodeParamOverrides(data, modelId, mode).overrides, ...seedParameters(data) };
  const remembered = buildGenerationConfig({
    ...loadMemory(mode, modelId),
    selectedModelId: modelId,
    activeMode: mode,
    activeModel: model,
    overrides,
  });
  const config = {
    ...clampVideoConfigToModel(remembered, getTaskTypeOverride(model?.config, taskType)),
    count: 1,
  };
  const videoSize = videoResolutionOf(modelId, config);
  const snapshot: Snapshot = {
    ...snapshotModeParams(mode, { ...config, videoSize }, getSnapshotParamFlags(modelId, taskType)),
    prompt: joinPromptParts(resolvePromptMentions(originalPrompt, refs), {
      leadingPrompt: refs.prefixPrompt,
    }),
    originalPrompt,
    mentionedNodes: mentionedNodesOf(originalPrompt, candidates),
    apiModel: modelId,
    workbenchModel: modelId,
    modelName: modelNameFor(data, modelId),
    mode,
    taskType,
  };
  const cost: CostKey = {
    modelId,
    altModelId: resolveModelRoute(modelId).apiModelId,
    taskType,
    ...(mode === 'VIDEO' && { duration: config.duration, resolution: videoSize }),
    ...(mode === 'IMAGE' && { resolution: config.imageSize, quality: config.quality }),
  };
  return { snapshot, refs, config, cost };
}

/** For the live price. None where that depends on the seconds of videos, which would have to be measured first. */
export function quoteOfSnapshot(
  { snapshot, refs, config, cost }: RunnableNode,
  apiProvider: string,
): QuoteItem | undefined {
  const { mode } = snapshot;
  if (mode !== 'IMAGE' && mode !== 'VIDEO') return undefined;
  if (refs.refVideos.length > 0 && videoQuotePolicy(cost.modelId)) return undefined;
  const videoResolution = mode === 'VIDEO' ? cost.resolution : undefined;
  return buildConsoleQuoteRequest({
    ...cost,
    mode,
    config,
    apiProvider,
    videoResolution,
    refCounts: countsOf(refs),
  });
}

/** Asks for a node to run in place with this recipe, and with what is connected into it. */
export function inPlaceRequest(
  nodeId: string,
  snapshot: Snapshot,
  refs: CollectedReferences,
): RegenerateRequest {
  const { references, refVideos, refVideoNodeIds, refAudios, refAudioNodeIds, textRefs } = refs;
  return {
    sourceNodeId: nodeId,
    runInPlace: true,
    overrideData: snapshot,
    references,
    refVideos,
    refVideoNodeIds,
    refAudios,
    refAudioNodeIds,
    promptSourceNodeIds: textRefs.map(text => text.nodeId),
  };
}
