import { useState, useSyncExternalStore } from 'react';
import { isRecord } from '@/common/isRecord';
import { readJsonSetting, settingsKeys, writeJsonSetting } from '@/common/settings';
import { getModelFileCapabilities } from '@/generation/catalogue/textModels/fileCapabilities';
import { getCurrentTextModelCatalog } from '@/models/text/catalogue/currentCatalogue';
import { listCanvasTextModels } from '@/models/text/catalogue/models';
import { subscribeConfigs } from '@/platform/features/currentConfigs';
import { promptReverseModels } from '@/platform/features/promptReverse/tuning';
import type { TextModelCatalog, TextModelEntry } from '@/platform/features/textModels';

/** The texts that models write for workbenches. Each use remembers its own model. */
export type TextModelUse =
  | 'speechPolish'
  | 'kouboRewrite'
  | 'avatarNaming'
  | 'avatarPolish'
  | 'songDescription'
  | 'songTitle'
  | 'songLyrics'
  | 'songLyricsPolish'
  | 'retouchPolish';

const readChoices = () =>
  readJsonSetting<Record<string, unknown>>(settingsKeys.textModelChoices, isRecord, {});

/** The models that can look at a picture. */
export const listSeeingTextModels = (catalogue: TextModelCatalog): TextModelEntry[] =>
  listCanvasTextModels(catalogue).filter(({ id }) => getModelFileCapabilities(id, catalogue).supports.image);

const firstOffered = (offered: readonly TextModelEntry[], wanted: readonly unknown[]) =>
  wanted.map(id => offered.find(offer => offer.id === id)).find(Boolean)?.id ?? offered[0]?.id;

/** The first wanted model that is on offer, else the catalogue's own default, else the first; nothing without any. */
export const usableTextModel = (catalogue: TextModelCatalog, ...wanted: unknown[]): string | undefined =>
  firstOffered(listCanvasTextModels(catalogue), [...wanted, catalogue.defaultChatModelId]);

/** The first wanted model that can look at a picture. The catalogue's default may not be able to. */
export const seeingTextModel = (catalogue: TextModelCatalog, ...wanted: unknown[]): string | undefined =>
  firstOffered(listSeeingTextModels(catalogue), [
    ...wanted,
    catalogue.defaultChatModelId,
    promptReverseModels.vision,
  ]);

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
