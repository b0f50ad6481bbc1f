/*
 * Gives components the favourite voices and a way to toggle one, rendering again after a change in
 * this window or another.
 */
import { useSyncExternalStore } from 'react';
import { onSettingChangedElsewhere, rememberSetting, settingsKeys } from '@/common/settings';
import { together } from '@/common/together';
import {
  loadVoiceFavorites,
  subscribeVoiceFavorites,
  toggleVoiceFavorite,
} from '@/storage/voices/voiceFavorites';

const currentFavorites = rememberSetting(settingsKeys.voiceFavorites, loadVoiceFavorites);

/**
 * Kept outside the hook, so its identity is stable and React doesn't subscribe anew on each
 * render.
 */
function subscribe(listener: () => void): () => void {
  return together(
    subscribeVoiceFavorites(listener),
    onSettingChangedElsewhere(settingsKeys.voiceFavorites, listener),
  );
}

/** The starred voices, also of other windows, and how to change a star. */
export function useVoiceFavorites() {
  // React compares snapshots by identity, so currentFavorites must return the same object until
  // something changes.
  const favorites = useSyncExternalStore(subscribe, currentFavorites);
  return { favorites, toggleFavorite: (voiceId: string) => toggleVoiceFavorite(favorites, voiceId) };
}
