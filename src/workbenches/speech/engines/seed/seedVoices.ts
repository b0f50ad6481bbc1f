import { useMemo } from 'react';
import { parseVoiceAccents, parseVoiceLanguages } from '@/console/model/voices/libraryVoices';
import { getTtsPreviewOverrides, seedAudioPreviewUrl } from '@/console/model/voices/previews';
import { getSeedAudioVoices, splitNames } from '@/console/model/voices/providerVoices';
import { useVoiceCatalog } from '@/console/model/voices/useVoicePreview';
import type { MyVoice } from '@/storage/voices/myVoices';
import type { PickerVoice } from '../../voices/picker/pickerVoices';
import { useMyVoices } from '../../voices/useMyVoices';

/** A voice that seed-audio speaks with. */
export interface SeedVoice extends PickerVoice {
  /** The names of the languages that the voice speaks. */
  languages: readonly string[];
  accents: readonly string[];
}

const ownVoice = ({ id, name, description, previewUrl }: MyVoice): SeedVoice => ({
  id,
  name,
  previewUrl,
  trait: description,
  gender: 'neutral',
  category: '我的音色',
  tags: ['我的音色'],
  language: [],
  languages: [],
  accents: [],
});

/** The user's own voices first, then the catalogue's. */
export function useSeedVoices(): readonly SeedVoice[] {
  const catalog = useVoiceCatalog();
  const mine = useMyVoices();
  return useMemo(() => {
    const own = mine.filter(({ provider }) => provider === 'seed-audio').map(ownVoice);
    const overrides = getTtsPreviewOverrides();
    const preset = getSeedAudioVoices(catalog).map(
      ({ id, name, trait, gender, avatar, scene, langLabel, langDetail }): SeedVoice => ({
        id,
        name,
        trait,
        gender,
        avatar: avatar || undefined,
        category: langLabel,
        tags: splitNames(scene),
        language: [langLabel],
        languages: parseVoiceLanguages(langDetail),
        accents: parseVoiceAccents(langDetail),
        previewUrl: seedAudioPreviewUrl(id, overrides),
      }),
    );
    return [...own, ...preset.filter(({ id }) => !own.some(voice => voice.id === id))];
  }, [catalog, mine]);
}

/** The voice as it is known; one that isn't is called by its id. */
export const seedVoiceOf = (voices: readonly SeedVoice[], id: string): SeedVoice | undefined =>
  id
    ? (voices.find(voice => voice.id === id) ?? {
        id,
        name: id,
        gender: 'neutral',
        tags: [],
        language: [],
        languages: [],
        accents: [],
      })
    : undefined;
