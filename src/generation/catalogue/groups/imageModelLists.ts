/** The lists from which tools choose the image model that they run on. */
import type { TaskType } from '@/models/contract/taskTypes';
import { getApiModelId, getModelConfig } from '@/models/definitions/modelConfigs';
import { getImageModelGroups, type ModelGroup } from '@/models/definitions/modelGroups';
import { DEFAULT_IMAGE_MODEL, hiddenByDefaultModelIds } from '@/models/definitions/modelLists';
import { getPatchHiddenModelIds } from './currentGroups';
import { getHiddenModelIds, isModelVisible } from './visibility';

const preferredImageGroupOrder = ['parlo-gpt-image', 'parlo-doubao-seedream', 'parlo-banana'];

const groupsInOrder = (ids: readonly string[]) =>
  ids.flatMap(id => getImageModelGroups().filter(group => group.id === id));

export interface ImageModelOption {
  modelId: string;
  displayName: string;
  groupName: string;
  capabilities: readonly TaskType[];
  isDefault: boolean;
  sort: number;
}

export function listImageModelOptions(): ImageModelOption[] {
  const patchHidden = getPatchHiddenModelIds();
  const isHeldBack = (id: string) => hiddenByDefaultModelIds.includes(id) && patchHidden.has(id);
  return [...new Set([...groupsInOrder(preferredImageGroupOrder), ...getImageModelGroups()])]
    .flatMap(({ displayName: groupName, versions }) => versions.map(version => ({ ...version, groupName })))
    .filter(({ id, config }) => !config.hidden && !isHeldBack(id))
    .map(({ id, name, groupName }, sort) => ({
      modelId: id,
      displayName: name,
      groupName,
      capabilities: [],
      isDefault: id === DEFAULT_IMAGE_MODEL,
      sort,
    }));
}

export function pickDefaultImageModel(
  currentId: string | undefined,
  options: readonly Pick<ImageModelOption, 'modelId' | 'isDefault' | 'sort'>[],
): string {
  const picked =
    options.find(({ modelId }) => modelId === currentId) ??
    options.find(({ isDefault }) => isDefault) ??
    options.toSorted((a, b) => a.sort - b.sort || a.modelId.localeCompare(b.modelId))[0];
  return picked?.modelId ?? (currentId || DEFAULT_IMAGE_MODEL);
}

/** The name under which the maker's gateway knows an image model. */
export function resolveParloApiModelId(modelId: string): string {
  const config = getModelConfig(modelId);
  return config?.mode === 'IMAGE' ? getApiModelId(config, 'parlo') : modelId;
}

export interface ChannelOption {
  id: string;
  name: string;
}

export interface ChannelGroup<Option extends ChannelOption = ChannelOption> {
  label: string;
  options: Option[];
}

function offeredVersions({ versions }: ModelGroup, taskType: TaskType, hiddenIds: ReadonlySet<string>) {
  return versions.filter(
    ({ id, config }) =>
      !config.hidden && isModelVisible(id, hiddenIds) && config.capabilities?.includes(taskType),
  );
}

const hasOptions = ({ options }: ChannelGroup) => options.length > 0;

/** The families that keep a picture as it is while they change one thing in it, the best for that first. */
const img2ImgGroupSpecs = [
  { id: 'parlo-gpt-image', nameOrder: ['全能图片G2（低价）', '全能图片G2.5（低价）'] },
  {
    id: 'parlo-banana',
    nameOrder: ['香蕉Pro（低价）', '香蕉Pro（特价）', '香蕉Pro（官1）', '香蕉Pro（官）'],
  },
];

/** The first generation has no sizes to choose from. */
const img2ImgExcludedNamePrefixes = ['香蕉1'];

export function listImg2ImgModelGroups(): ChannelGroup[] {
  const hiddenIds = getHiddenModelIds();
  return img2ImgGroupSpecs
    .flatMap(({ id, nameOrder }) => {
      const rank = ({ name }: ChannelOption) =>
        nameOrder.includes(name) ? nameOrder.indexOf(name) : nameOrder.length;
      return groupsInOrder([id]).map(group => ({
        label: group.displayName,
        options: offeredVersions(group, 'IMG2IMG', hiddenIds)
          .filter(({ name }) => !img2ImgExcludedNamePrefixes.some(prefix => name.startsWith(prefix)))
          .map(({ id, name }) => ({ id, name }))
          .sort((a, b) => rank(a) - rank(b)),
      }));
    })
    .filter(hasOptions);
}

/** The only model that takes a picture apart by itself. */
export const nativeSplitModelId = 'doubao-seedream-5-0-pro-o';

/**
 * Lists the models that split and repaint layers: the one made for that, then those that change one thing in a picture.
 */
export function listLayerSplitModels(): ChannelOption[] {
  const hiddenIds = getHiddenModelIds();
  const native = getImageModelGroups()
    .flatMap(group => offeredVersions(group, 'IMG2IMG', hiddenIds))
    .filter(({ id }) => id === nativeSplitModelId);
  return [
    ...native.map(({ id, name }) => ({ id, name })),
    ...listImg2ImgModelGroups().flatMap(({ options }) => options),
  ];
}

export type PanoramaMode = 've720' | 'long-strip';

/** The best first. */
const panoramaModeRatios: Record<PanoramaMode, readonly string[]> = {
  ve720: ['2:1', '21:9', '16:9'],
  'long-strip': ['4:1', '8:1', '21:9', '16:9'],
};

/** "香蕉Pro（低价）" is of the family "香蕉Pro", at the first of these prices. */
const modelFamilyKey = (name: string) => name.replace(/（.*）$/, '');
const modelVersionOrder = (name: string) =>
  ['（低价）', '（特价）', '（官1）', '（官）'].findIndex(price => name.endsWith(price));

export function listPanoramaModelGroups(
  mode: PanoramaMode,
): ChannelGroup<ChannelOption & { ratios: string[] }>[] {
  const hiddenIds = getHiddenModelIds();
  return getImageModelGroups()
    .map(group => {
      const options = offeredVersions(group, 'TXT2IMG', hiddenIds)
        .map(({ id, name, config }) => ({
          id,
          name,
          ratios: panoramaModeRatios[mode].filter(ratio => config.supportedRatios?.includes(ratio)),
        }))
        .filter(({ ratios }) => ratios.length > 0);
      const families = options.map(({ name }) => modelFamilyKey(name));
      const family = ({ name }: ChannelOption) => families.indexOf(modelFamilyKey(name));
      options.sort((a, b) => family(a) - family(b) || modelVersionOrder(a.name) - modelVersionOrder(b.name));
      return { label: group.displayName, options };
    })
    .filter(hasOptions);
}
