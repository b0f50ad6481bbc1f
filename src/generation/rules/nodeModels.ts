/** Finds the model by which a node is judged. */
import { isSourceEditTask } from '@/canvas/model/newNodeData';
import { nodeKindFacts } from '@/canvas/model/nodeKinds';
import { promptReverseViewMode } from '@/canvas/model/promptReverse';
import type { CanvasNodeData, NodeMode } from '@/canvas/model/records';
import type { TaskType } from '@/models/contract/taskTypes';
import { supportedParloModelIds } from '@/models/definitions/makerChannel';
import { addParloPrefix } from '@/models/text/catalogue/models';
import { buildModelGroupIndex } from '../catalogue/groups/currentGroups';
import { getHiddenModelIds, isModelVisible } from '../catalogue/groups/visibility';
import { type CatalogModel, generateModelsFromConfig, getCatalogModel } from '../catalogue/modelCatalog';
import { listOfferedModels } from '../catalogue/offeredModels';
import { type AcceptedKinds, getModelAcceptedKinds } from './referenceLimits';

/** A node that was generated, or that waits to be. */
export const isGenerationNode = (data: CanvasNodeData): boolean =>
  !nodeKindFacts(data)?.isWorkbench &&
  !!(data.configNode || data.workbenchHost || data.workbenchModel || data.apiModel);

/** Nodes of earlier versions and uploads don't say their mode. */
export function getNodeMode({ mode, video, audio, apiModel }: CanvasNodeData): NodeMode {
  return mode ?? (video ? 'VIDEO' : audio ? 'AUDIO' : (getCatalogModel(apiModel)?.mode ?? 'IMAGE'));
}

/** The task of a node that was made to edit or extend one video. */
export const getPinnedTaskType = ({ workbenchTaskType }: CanvasNodeData) =>
  isSourceEditTask(workbenchTaskType) ? (workbenchTaskType as TaskType) : undefined;

export interface RankOptions {
  /** Keeps only models that can do this task; there may be none. */
  pinnedTaskType?: TaskType;
  /** Ignored where it would leave no model. */
  allowedModelIds?: ReadonlySet<string>;
  hiddenModelIds?: ReadonlySet<string>;
}

/** The filtered list, unless that is empty. */
function preferring(models: CatalogModel[], isPreferred: (model: CatalogModel) => unknown) {
  const preferred = models.filter(isPreferred);
  return preferred.length > 0 ? preferred : models;
}

/** The models that a node of this mode is offered, in the order of the pickers. */
export function rankModelsForMode(
  mode: NodeMode,
  models: readonly CatalogModel[],
  { pinnedTaskType, allowedModelIds, hiddenModelIds = getHiddenModelIds() }: RankOptions = {},
): CatalogModel[] {
  const index = buildModelGroupIndex();
  const offered = preferring(
    models.filter(model => model.mode === mode && !model.config.hidden),
    ({ id, providers }) =>
      providers.parlo &&
      (index.has(id) || supportedParloModelIds.has(id)) &&
      isModelVisible(id, hiddenModelIds),
  ).filter(({ capabilities }) => !pinnedTaskType || capabilities.includes(pinnedTaskType));
  return preferring(offered, ({ id }) => allowedModelIds?.has(id)).sort((a, b) => {
    const [first, second] = [index.get(a.id), index.get(b.id)];
    if (!first || !second) return Number(!first) - Number(!second);
    return first.groupRank - second.groupRank || first.versionRank - second.versionRank;
  });
}

/** Earlier versions noted the model of a prompt reverse without the gateway that it was asked through. */
const madeWith = ({ mode, apiModel, viewModeName }: CanvasNodeData) =>
  apiModel && mode === 'TEXT' && viewModeName === promptReverseViewMode ? addParloPrefix(apiModel) : apiModel;

/** The models that a node can use, and that of its next run. One that is no longer offered stays with its results. */
export function modelsOfNode(data: CanvasNodeData) {
  const mode = getNodeMode(data);
  const pinnedTaskType = getPinnedTaskType(data);
  const models =
    mode === 'TEXT'
      ? listOfferedModels('parlo', mode)
      : rankModelsForMode(mode, generateModelsFromConfig(), { pinnedTaskType });
  const own = getCatalogModel(data.workbenchModel || madeWith(data));
  const isKept =
    own?.mode === mode &&
    !own.config.hidden &&
    (!pinnedTaskType || own.capabilities.includes(pinnedTaskType));
  const model = models.find(({ id }) => id === own?.id) ?? (isKept ? own : models[0]);
  return { mode, models, model, pinnedTaskType };
}

/** Where no model decides, no connection is refused. */
const everyKind: AcceptedKinds = { image: true, video: true, audio: true };

export function getNodeAcceptedKinds(data: CanvasNodeData): {
  kinds: AcceptedKinds;
  modelName: string | null;
} {
  const { mode, model } = modelsOfNode(data);
  if (!model || mode === 'TEXT') return { kinds: everyKind, modelName: null };
  return { kinds: getModelAcceptedKinds(model), modelName: model.name };
}
