import { useLoader } from '@/account/useLoader';
import { listPresetTopics, listPromptTypes, listTemplateCategories } from '../../requests/browse';

const loadNothing = async () => [];

/** What the lists can be filtered by. A filter that can't be had is missing. */
export function usePlazaCatalogue({ withTypes = false } = {}) {
  const { data: categories = [] } = useLoader(listTemplateCategories);
  const { data: presetTags = [] } = useLoader(listPresetTopics);
  const { data: types = [] } = useLoader(withTypes ? listPromptTypes : loadNothing);
  return { categories, presetTags, types };
}
