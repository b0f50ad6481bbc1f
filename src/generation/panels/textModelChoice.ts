import { useState, useSyncExternalStore } from 'react';
import { isRecord } from '@/common/isRecord';
import { readJsonSetting, settingsKeys, writeJsonSetting } from '@/common/settings';
import { getCurrentTextModelCatalog } from '@/models/text/catalogue/currentCatalogue';
import { listCanvasTextModels } from '@/models/text/catalogue/models';
import { subscribeConfigs } from '@/platform/features/currentConfigs';
import type { TextModelCatalog } from '@/platform/features/textModels';

/** What text models write for workbenches. Each use remembers its own model. */
export type TextModelUse =
  | 'speechPolish'
  | 'kouboRewrite'
  | 'avatarNaming'
  | 'avatarPolish'
  | 'songDescription'
  | 'songTitle'
  | 'songLyrics'
  | 'songLyricsPolish'
  | 'retouchPolish'
  | 'layerTexts';

const readChoices = () =>
  readJsonSetting<Record<string, unknown>>(settingsKeys.textModelChoices, isRecord, {});

/** The first wanted model that is on offer, else the catalogue's own default, else the first; nothing without any. */
export function usableTextModel(catalogue: TextModelCatalog, ...wanted: unknown[]): string | undefined {
  const offered = listCanvasTextModels(catalogue).map(({ id }) => id);
  const choice = [...wanted, catalogue.defaultChatModelId].find(id => offered.some(offer => offer === id));
  return (choice as string | undefined) ?? offered[0];
}

/** The model that a use takes when nobody is asked. What somebody has chosen for this one piece of work comes first. */
export const textModelFor = (use: TextModelUse, chosen?: string): string | undefined =>
  usableTextModel(getCurrentTextModelCatalog(), chosen, readChoices()[use]);

/** The fields that `TextModelPopover` and a plain select need to let the user choose a text model. */
export function useTextModelChoice(use: TextModelUse) {
  const catalogue = useSyncExternalStore(subscribeConfigs, getCurrentTextModelCatalog);
  const [wanted, setWanted] = useState(() => readChoices()[use]);
  return {
    modelId: usableTextModel(catalogue, wanted),
    options: listCanvasTextModels(catalogue).map(({ id, name }) => ({ value: id, label: name })),
    onModelChange(modelId: string) {
      setWanted(modelId);
      writeJsonSetting(settingsKeys.textModelChoices, { ...readChoices(), [use]: modelId });
    },
  };
}
