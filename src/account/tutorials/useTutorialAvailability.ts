import { useEffect, useState } from 'react';
import { fetchFeatureTutorials, type TutorialCategory } from './tutorials';
import { useWatchedTutorials } from './watched';

const refreshMs = 300_000;

/** Whether the studio has general tutorials to offer. Those of one feature are offered by that feature's own button. */
export function useTutorialAvailability() {
  const [categories, setCategories] = useState<TutorialCategory[]>([]);
  const watchedIds = useWatchedTutorials(watched => watched.ids);
  useEffect(() => {
    const refresh = () => void fetchFeatureTutorials({ force: true }).then(setCategories);
    refresh();
    const timer = setInterval(refresh, refreshMs);
    return () => clearInterval(timer);
  }, []);
  const offered = categories.flatMap(({ feature_key, tutorials }) => (feature_key ? [] : tutorials));
  return {
    tutorials: offered,
    hasTutorials: offered.length > 0,
    hasUnwatched: offered.some(({ id }) => !watchedIds.has(String(id))),
  };
}
