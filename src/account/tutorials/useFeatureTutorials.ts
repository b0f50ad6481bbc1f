import { useEffect, useState } from 'react';
import { fetchFeatureTutorials, type TutorialCategory, type TutorialEntry } from './tutorials';

/** The tutorials of one feature; none without a key, and none until they have arrived. */
export function useFeatureTutorials(featureKey: string | undefined): TutorialEntry[] {
  const [categories, setCategories] = useState<TutorialCategory[]>([]);
  useEffect(() => {
    if (featureKey) void fetchFeatureTutorials().then(setCategories);
  }, [featureKey]);
  return categories.flatMap(({ feature_key, tutorials }) =>
    featureKey && feature_key === featureKey ? tutorials : [],
  );
}
