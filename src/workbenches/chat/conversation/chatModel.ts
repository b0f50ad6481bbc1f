import { useSyncExternalStore } from 'react';
import { create } from 'zustand';
import { readSetting, settingsKeys, writeSetting } from '@/common/settings';
import { currentChannel } from '@/generation/launch/readiness';
import { resolveAccessForModel } from '@/generation/runner/modelAccess';
import { getCurrentTextModelCatalog } from '@/models/text/catalogue/currentCatalogue';
import { addParloPrefix, listChatTextModels } from '@/models/text/catalogue/models';
import { subscribeConfigs } from '@/platform/features/currentConfigs';

/** The user's choice of model, which may no longer be on offer. */
const useChoice = create(() => ({ modelId: readSetting(settingsKeys.chatModel) }));

/**
 * The model to use: the user's choice if it is on offer, else the catalogue's default, else the first; empty without
 * any model.
 */
function usableModel(wanted: string | null): string {
  const catalogue = getCurrentTextModelCatalog();
  const offered = listChatTextModels(catalogue).map(({ id }) => id);
  const known = [wanted, catalogue.defaultChatModelId].find(id => id && offered.includes(id));
  return known ?? offered[0] ?? '';
}

export const currentChatModel = (): string => usableModel(useChoice.getState().modelId);

export function selectChatModel(modelId: string): void {
  writeSetting(settingsKeys.chatModel, modelId);
  useChoice.setState({ modelId });
}

/** The models on offer for the chat, and the one that answers next. */
export function useChatModel() {
  const { modelId } = useChoice();
  const catalogue = useSyncExternalStore(subscribeConfigs, getCurrentTextModelCatalog);
  return {
    models: listChatTextModels(catalogue),
    currentModel: usableModel(modelId),
    selectChatModel,
  };
}

export const needsLogin = (): boolean => currentChannel() !== 'tavrel';

/** The address, model name and key for the chat's questions. The key is empty if the user has none. */
export function chatAccess(modelId = currentChatModel()) {
  const model = needsLogin() ? addParloPrefix(modelId) : modelId;
  return { model, ...resolveAccessForModel(model) };
}
