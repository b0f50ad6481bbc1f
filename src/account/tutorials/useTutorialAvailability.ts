import { every } from '@/common/every';
import { useLoader } from '../useLoader';
import { fetchFeatureTutorials } from './tutorials';
import { useWatchedTutorials } from './watched';

const load = () => fetchFeatureTutorials({ force: true });
const onTime = (refresh: () => void) => every(300_000, refresh);

/** Whether the studio has general tutorials to offer. Those of one feature are offered by that feature's own button. */
export function useTutorialAvailability() {
  const { data: categories = [] } = useLoader(load, onTime);
  const watchedIds = useWatchedTutorials(watched => watched.ids);
  const offered = categories.flatMap(({ feature_key, tutorials }) => (feature_key ? [] : tutorials));
  return {
    tutorials: offered,
    hasTutorials: offered.length > 0,
    hasUnwatched: offered.some(({ id }) => !watchedIds.has(String(id))),
  };
}
