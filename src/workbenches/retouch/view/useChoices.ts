import { useState, useSyncExternalStore } from 'react';
import { readSetting, type SettingsKey, settingsKeys, writeSetting } from '@/common/settings';
import { listImg2ImgModelGroups } from '@/generation/catalogue/groups/imageModelLists';
import { listSeeingTextModels } from '@/generation/panels/textModelChoice';
import { pickResolution, type Resolution, supportedResolutions } from '@/generation/rules/resolution';
import { getModelConfig } from '@/models/definitions/modelConfigs';
import { getCurrentTextModelCatalog } from '@/models/text/catalogue/currentCatalogue';
import { subscribeConfigs } from '@/platform/features/currentConfigs';

/** A setting that a control shows. */
function useStored(key: SettingsKey) {
  const [value, setValue] = useState(() => readSetting(key) ?? undefined);
  return [
    value,
    (next: string) => {
      setValue(next);
      writeSetting(key, next);
    },
  ] as const;
}

/** The chosen image model and picture size. */
export function useImageModel() {
  const [groups] = useState(listImg2ImgModelGroups);
  const [wanted, onModelChange] = useStored(settingsKeys.retouchModel);
  const [size, setResolution] = useStored(settingsKeys.retouchImageSize);
  const models = groups.flatMap(({ options }) => options);
  const modelId = (models.find(({ id }) => id === wanted) ?? models[0])?.id;
  const resolutions = supportedResolutions(modelId ? getModelConfig(modelId)?.supportedSizes : undefined);
  const resolution: Resolution = pickResolution(size, resolutions);
  return { groups, modelId, onModelChange, resolutions, resolution, setResolution };
}

/** The chosen text model, which reads the marks and polishes prompts. Without one, a run is a single request. */
export function useTextModel() {
  const catalogue = useSyncExternalStore(subscribeConfigs, getCurrentTextModelCatalog);
  const [wanted, onModelChange] = useStored(settingsKeys.retouchTextModel);
  const models = listSeeingTextModels(catalogue).map(({ id, name }) => ({ value: id, label: name }));
  return {
    modelId: models.find(({ value }) => value === wanted)?.value,
    options: models.length > 0 ? [{ value: '', label: '不使用文本模型' }, ...models] : [],
    onModelChange,
  };
}
