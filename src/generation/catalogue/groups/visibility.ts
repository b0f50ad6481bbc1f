import { onSettingChangedElsewhere, settingsKeys, writeJsonSetting } from '@/common/settings';
import { onWindowEvent, sendWindowEvent } from '@/common/windowEvents';
import { readUserHiddenModelIds } from '../settings/savedSettings';
import { pickTexts } from '../settings/valuePickers';
import { getPatchHiddenModelIds } from './currentGroups';

/** The models that the user or the back end has hidden. */
export const getHiddenModelIds = (): ReadonlySet<string> =>
  new Set([...readUserHiddenModelIds(), ...getPatchHiddenModelIds()]);

export const isModelVisible = (modelId: string, hiddenIds: ReadonlySet<string>) => !hiddenIds.has(modelId);

export function writeUserHiddenModelIds(modelIds: readonly string[]): void {
  const sorted = pickTexts(modelIds).sort();
  writeJsonSetting(settingsKeys.hiddenModelIds, sorted);
  sendWindowEvent('orvex:model-visibility-change', sorted);
}

/** Tells the user's hidden models whenever this window or another one changes them. Answers how to stop. */
export function subscribeModelVisibility(listener: (hiddenIds: string[]) => void): () => void {
  const stop = onWindowEvent('orvex:model-visibility-change', ids =>
    listener(ids ? pickTexts(ids).sort() : readUserHiddenModelIds()),
  );
  const stopHearing = onSettingChangedElsewhere(settingsKeys.hiddenModelIds, () =>
    listener(readUserHiddenModelIds()),
  );
  return () => {
    stop();
    stopHearing();
  };
}
