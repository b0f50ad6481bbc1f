import type { NodeMode } from '@/canvas/model/records';
import type { ModelConfig, ProviderId } from '@/models/contract/modelConfig';
import type { TaskType } from '@/models/contract/taskTypes';
import { getModelProviderIds, MODEL_CONFIGS } from '@/models/definitions/modelConfigs';
import { canonicalModelId } from '@/models/definitions/modelFamilies';
import { excludedCatalogModelIds } from '@/models/definitions/modelLists';
import { getCurrentTextModelCatalog } from '@/models/text/catalogue/currentCatalogue';
import { addParloPrefix, listCanvasTextModels } from '@/models/text/catalogue/models';
import type { TextModelCatalog, TextModelEntry } from '@/platform/features/textModels';
import { modeStyles } from './choices';

/** The part of a model's definition that pickers and parameter rules read. */
export type CatalogModelConfig = Omit<
  ModelConfig,
  'id' | 'name' | 'mode' | 'icon' | 'color' | 'providers' | 'capabilities' | 'usageTips'
>;

/** One model that the studio offers. */
export interface CatalogModel {
  id: string;
  name: string;
  mode: NodeMode;
  /** A name that `modelIcon` knows. */
  icon: string;
  color: string;
  /** Empty for text and music models. */
  capabilities: readonly TaskType[];
  /** The provider that runs the model unless another one is chosen. */
  provider: ProviderId | 'unknown';
  providers: NonNullable<ModelConfig['providers']>;
  config: CatalogModelConfig;
}

function toCatalogModel(definition: ModelConfig): CatalogModel {
  const { id, name, mode, icon, color, providers = {}, capabilities = [], usageTips, ...config } = definition;
  return {
    id,
    name,
    mode,
    icon: icon ?? modeStyles[mode].icon,
    color: color ?? modeStyles[mode].color,
    capabilities,
    provider: getModelProviderIds(definition)[0] ?? 'unknown',
    providers,
    config,
  };
}

const definedModels: readonly CatalogModel[] = Object.values(MODEL_CONFIGS)
  .filter(({ id }) => !excludedCatalogModelIds.includes(id))
  .map(toCatalogModel);

/** The entries that come from definitions, in the order of their tables. */
export const generateModelsFromConfig = () => definedModels;

const klingLipSync = toCatalogModel({
  id: 'kling-advanced-lip-sync',
  name: 'Kling Advanced Lip Sync',
  mode: 'VIDEO',
  color: 'fuchsia',
  capabilities: ['LIP_SYNC'],
  providers: { tavrel: {} },
  hidden: false,
});

const textEntry = ({ name, protocol }: TextModelEntry, id: string, provider: ProviderId) =>
  toCatalogModel({
    id,
    name,
    mode: 'TEXT',
    color: protocol?.thinking ? 'cyan' : 'blue',
    providers: { [provider]: {} },
    hidden: false,
  });

/** The text models as the maker's gateway offers them. */
export const listParloTextModelEntries = (textModels: TextModelCatalog): CatalogModel[] =>
  listCanvasTextModels(textModels).map(model => textEntry(model, addParloPrefix(model.id), 'parlo'));

export function buildModelCatalog(textModels: TextModelCatalog): CatalogModel[] {
  return [
    // The gateways' text models come from the back end's list; only Ark's have definitions.
    ...definedModels.filter(({ mode, providers }) => mode !== 'TEXT' || providers.volcengine),
    klingLipSync,
    ...listCanvasTextModels(textModels).map(model => textEntry(model, model.id, 'tavrel')),
    ...listParloTextModelEntries(textModels),
  ];
}

/** Built once: text models that the back end delivers later are offered from the next start on. */
export const modelCatalog: readonly CatalogModel[] = buildModelCatalog(getCurrentTextModelCatalog());

const byId = new Map(modelCatalog.map(model => [model.id, model]));

export const getCatalogModel = (modelId: string | undefined): CatalogModel | undefined =>
  modelId ? byId.get(canonicalModelId(modelId)) : undefined;
