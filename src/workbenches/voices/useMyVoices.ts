import { useSyncExternalStore } from 'react';
import { readSetting, settingsKeys } from '@/common/settings';
import { loadMyVoices, type MyVoice, subscribeMyVoices } from '@/storage/voices/myVoices';

let read: { stored: string | null; voices: readonly MyVoice[] } | undefined;

/** The same list until another one is stored. */
function currentVoices(): readonly MyVoice[] {
  const stored = readSetting(settingsKeys.myVoices);
  if (!read || read.stored !== stored) read = { stored, voices: loadMyVoices() };
  return read.voices;
}

/** The voices that the user has made, on this device or another. */
export const useMyVoices = (): readonly MyVoice[] => useSyncExternalStore(subscribeMyVoices, currentVoices);
