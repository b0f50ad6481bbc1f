import { useSyncExternalStore } from 'react';
import { readSetting, settingsKeys } from '@/common/settings';
import { isUsableVoice, loadMyVoices, subscribeMyVoices, type UsableVoice } from '@/storage/voices/myVoices';

let read: { stored: string | null; voices: readonly UsableVoice[] } | undefined;

/** The same list until another one is stored. */
function currentVoices(): readonly UsableVoice[] {
  const stored = readSetting(settingsKeys.myVoices);
  if (!read || read.stored !== stored) read = { stored, voices: loadMyVoices().filter(isUsableVoice) };
  return read.voices;
}

/** The voices that the user has made, on this device or another. */
export const useMyVoices = (): readonly UsableVoice[] =>
  useSyncExternalStore(subscribeMyVoices, currentVoices);
