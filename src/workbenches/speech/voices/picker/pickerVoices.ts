/*
 * Supplies the preset voices of two providers in one shape and narrows them by the dialog's
 * filter. Each hook reads the shared catalog and rebuilds its list only when the catalog, or for
 * Cosy the model, changes. The list then goes through filterVoiceCatalog with a PickerFilter and
 * the set of favourite ids; the filter itself is plain data that starts as emptyPickerFilter.
 */
import { useMemo } from 'react';
import { containsQuery } from '@/common/texts';
import { getCosyVoiceVoices, getQwenVoices } from '@/console/model/voices/providerVoices';
import type { Gender } from '@/console/model/voices/records';
import { useVoiceCatalog } from '@/console/model/voices/useVoicePreview';
import type { CosyVoiceModel } from '../clone/cosyClone';

/** A preset voice as the voice dialog shows it. */
export interface PickerVoice {
  id: string;
  name: string;
  trait?: string;
  gender: Gender;
  avatar?: string;
  /** Given where the sample isn't found by the voice's id. */
  previewUrl?: string;
  category?: string;
  tags: readonly string[];
  /** Codes. */
  language: readonly string[];
  /** Whether the voice takes markup or instructions, and gives the times of its words. */
  ssml?: boolean;
  instruct?: boolean;
  timestamp?: boolean;
}

export function useQwenPickerVoices(): readonly PickerVoice[] {
  const catalog = useVoiceCatalog();
  // The description moves to trait, the field that the search reads beside name and id.
  return useMemo(
    () => getQwenVoices(catalog).map(({ description, ...voice }) => ({ ...voice, trait: description })),
    [catalog],
  );
}

export function useCosyPickerVoices(model: CosyVoiceModel): readonly PickerVoice[] {
  const catalog = useVoiceCatalog();
  return useMemo(() => getCosyVoiceVoices(model, catalog), [model, catalog]);
}

export const allCategories = '全部分类';
/**
 * Travels in the filter's tags next to real tags, but stands for membership in the favourites set,
 * not for something in a voice's own tags.
 */
export const FAVOURITES_TAG = '❤️ 收藏';

/** The filters of the dialog. */
export interface PickerFilter {
  search: string;
  /** Empty, or "全部分类": any. */
  category: string;
  tags: readonly string[];
}

export const emptyPickerFilter: PickerFilter = { search: '', category: '', tags: [] };

export const isNarrowed = ({ search, category, tags }: PickerFilter): boolean =>
  Boolean(search || (category && category !== allCategories) || tags.length > 0);

export function filterVoiceCatalog<Voice extends PickerVoice>(
  voices: readonly Voice[],
  { search, category, tags }: PickerFilter,
  favorites: ReadonlySet<string>,
): Voice[] {
  // The heart is taken out first, since no voice has to carry it as a tag. With tags [heart,
  // '温柔'], carried is ['温柔'], and 1 < 2 turns onlyFavorites on.
  const carried = tags.filter(tag => tag !== FAVOURITES_TAG);
  const onlyFavorites = carried.length < tags.length;
  return voices.filter(
    voice =>
      containsQuery([voice.name, voice.trait, voice.id], search) &&
      (!category || category === allCategories || voice.category === category) &&
      (!onlyFavorites || favorites.has(voice.id)) &&
      carried.every(tag => voice.tags.includes(tag)),
  );
}
