import { useEffect, useState } from 'react';
import type { MktPromptType, MktTopic } from '../../records';
import { listPresetTopics, listPromptTypes, listTemplateCategories } from '../../requests/browse';
import { type CategoryRecord, categoryRecords } from '../lists/categories';

interface Catalogue {
  categories: readonly CategoryRecord[];
  types: readonly MktPromptType[];
  presetTags: readonly MktTopic[];
}

/** What the lists can be filtered by. A filter that can't be had is missing. */
export function usePlazaCatalogue({ withTypes = false } = {}): Catalogue {
  const [found, setFound] = useState<Catalogue>({ categories: [], types: [], presetTags: [] });
  useEffect(() => {
    let isMounted = true;
    const take = <Answer>(answer: Promise<Answer>, change: (answer: Answer) => Partial<Catalogue>) =>
      answer.then(
        list => isMounted && Array.isArray(list) && setFound(last => ({ ...last, ...change(list) })),
        () => {},
      );
    void take(listTemplateCategories(), list => ({ categories: categoryRecords(list) }));
    void take(listPresetTopics(), presetTags => ({ presetTags }));
    if (withTypes) void take(listPromptTypes(), types => ({ types }));
    return () => {
      isMounted = false;
    };
  }, [withTypes]);
  return found;
}
