import { create } from 'zustand';
import { readJsonSetting, settingsKeys, writeJsonSetting } from '@/common/settings';
import type { TutorialEntry } from './tutorials';

const stored = () => readJsonSetting<unknown[]>(settingsKeys.watchedTutorials, Array.isArray, []).map(String);

/** The ids, as texts, of the tutorials that the user has seen on this device. */
export const useWatchedTutorials = create<{ ids: ReadonlySet<string> }>(() => ({ ids: new Set(stored()) }));

export function markTutorialWatched(id: TutorialEntry['id']): void {
  if (useWatchedTutorials.getState().ids.has(String(id))) return;
  const ids = new Set([...stored(), ...useWatchedTutorials.getState().ids, String(id)]);
  writeJsonSetting(settingsKeys.watchedTutorials, [...ids]);
  useWatchedTutorials.setState({ ids });
}
