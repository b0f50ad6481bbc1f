import { createListeners } from '@/common/listeners';
import { readJsonSetting, removeSetting, settingsKeys, writeJsonSetting } from '@/common/settings';
import { cloudSync } from '../cloudSync';

const legacyKeys = ['cosyvoice_voice_favorites', 'cosyvoice_favorite_voices'];

const listeners = createListeners<[favorites: Set<string>]>();

const idsUnder = (key: string) =>
  readJsonSetting<unknown[]>(key, Array.isArray, []).filter(id => typeof id === 'string');

/** The ids of the starred voices. What earlier versions kept under their keys is taken over. */
export function loadVoiceFavorites(): Set<string> {
  const legacy = legacyKeys.flatMap(idsUnder);
  const favorites = new Set([...idsUnder(settingsKeys.voiceFavorites), ...legacy]);
  if (legacy.length > 0 && writeJsonSetting(settingsKeys.voiceFavorites, [...favorites])) {
    for (const key of legacyKeys) removeSetting(key);
  }
  return favorites;
}

/** Answers how to stop listening. */
export const subscribeVoiceFavorites = listeners.add;

export function reloadVoiceFavorites(): void {
  listeners.call(loadVoiceFavorites());
}

/** Starts from what is stored now: another window may have starred voices since. */
function setFavorite(voiceId: string, isFavorite: boolean): void {
  const favorites = loadVoiceFavorites();
  if (isFavorite) favorites.add(voiceId);
  else favorites.delete(voiceId);
  writeJsonSetting(settingsKeys.voiceFavorites, [...favorites]);
  reloadVoiceFavorites();
}

/** Stars the voice, or takes its star away, as the user sees it in `shown`. */
export function toggleVoiceFavorite(shown: ReadonlySet<string>, voiceId: string): void {
  const isFavorite = !shown.has(voiceId);
  setFavorite(voiceId, isFavorite);
  cloudSync.markDirty('voiceFavorites', voiceId, isFavorite ? 'put' : 'delete');
}

/** Records no change. */
export const applyFavoriteFromCloud = setFavorite;
