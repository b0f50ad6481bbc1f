import { useSyncExternalStore } from 'react';
import { rememberSetting, settingsKeys } from '@/common/settings';
import { isUsableVoice, loadMyVoices, subscribeMyVoices, type UsableVoice } from '@/storage/voices/myVoices';

const currentVoices = rememberSetting(settingsKeys.myVoices, () => loadMyVoices().filter(isUsableVoice));

/** The voices that the user has made, on this device or another. */
export const useMyVoices = (): readonly UsableVoice[] =>
  useSyncExternalStore(subscribeMyVoices, currentVoices);
