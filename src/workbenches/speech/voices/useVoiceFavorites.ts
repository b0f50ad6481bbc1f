import { useSyncExternalStore } from 'react';
import { onSettingChangedElsewhere, readSetting, settingsKeys } from '@/common/settings';
import { together } from '@/common/together';
import {
  loadVoiceFavorites,
  subscribeVoiceFavorites,
  toggleVoiceFavorite,
} from '@/storage/voices/voiceFavorites';

let read: { stored: string | null; ids: ReadonlySet<string> } | undefined;

/** The same set until another one is stored. */
function currentFavorites(): ReadonlySet<string> {
  const stored = readSetting(settingsKeys.voiceFavorites);
  if (!read || read.stored !== stored) {
    const ids = loadVoiceFavorites();
    // Reading may have taken over what earlier versions kept elsewhere.
    read = { stored: readSetting(settingsKeys.voiceFavorites), ids };
  }
  return read.ids;
}

function subscribe(listener: () => void): () => void {
  return together(
    subscribeVoiceFavorites(listener),
    onSettingChangedElsewhere(settingsKeys.voiceFavorites, listener),
  );
}

/** The starred voices, also of other windows, and how to change a star. */
export function useVoiceFavorites() {
  const favorites = useSyncExternalStore(subscribe, currentFavorites);
  return { favorites, toggleFavorite: (voiceId: string) => toggleVoiceFavorite(favorites, voiceId) };
}
