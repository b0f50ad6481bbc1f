import { useState } from 'react';
import { readSetting, settingsKeys, writeSetting } from '@/common/settings';
import { listImg2ImgModelGroups } from '@/generation/catalogue/groups/imageModelLists';

/** The model for the image tools, which all share this choice. */
export function useChannel() {
  const [groups] = useState(listImg2ImgModelGroups);
  const [chosen, setChosen] = useState(() => readSetting(settingsKeys.imageToolModel));
  const models = groups.flatMap(({ options }) => options);
  const model = models.find(({ id }) => id === chosen) ?? models[0];
  function choose(id: string) {
    setChosen(id);
    writeSetting(settingsKeys.imageToolModel, id);
  }
  return { groups, modelId: model?.id, choose };
}
