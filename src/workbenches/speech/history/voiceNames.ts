import { useMemo } from 'react';
import { getCosyVoiceVoices, getQwenVoices, getSeedAudioVoices } from '@/console/model/voices/providerVoices';
import { useVoiceCatalog } from '@/console/model/voices/useVoicePreview';
import { getVoiceCatalog } from '@/console/model/voices/voiceCatalog';
import { loadMyVoices } from '@/storage/voices/myVoices';
import { cloneName } from '../voices/clone/cosyClone';
import { useMyVoices } from '../voices/useMyVoices';

/** Names by the voice's id. */
export type VoiceNameMap = ReadonlyMap<string, string>;

/** The voices that everybody has. */
export const publicVoices = (catalog = getVoiceCatalog()) => [
  ...getSeedAudioVoices(catalog),
  ...getQwenVoices(catalog),
  ...getCosyVoiceVoices('cosyvoice-v3-flash', catalog),
  ...getCosyVoiceVoices('cosyvoice-v3-plus', catalog),
];

/** The names of all voices. The user's own name for a voice goes before the catalogue's. */
export function buildVoiceNameMap(catalog = getVoiceCatalog(), own = loadMyVoices()): VoiceNameMap {
  const named = [...publicVoices(catalog), ...own].filter(({ id, name }) => id && name);
  return new Map(named.map(({ id, name }) => [id, name]));
}

export const voiceLabelOf = (voiceId: string, names: VoiceNameMap): string =>
  names.get(voiceId) ?? cloneName(voiceId);

export function useVoiceNames(): VoiceNameMap {
  const catalog = useVoiceCatalog();
  const own = useMyVoices();
  return useMemo(() => buildVoiceNameMap(catalog, [...own]), [catalog, own]);
}
