import { useEffect, useState } from 'react';
import { type SuggestedTopic, suggestTopics } from './requests/browse';

const typingPauseMs = 200;

/** Public topics that begin like a name; undefined while they are looked up, and without a name. */
export function useSuggestedTopics(name: string | undefined, most?: number) {
  const [found, setFound] = useState<{ name: string; topics: readonly SuggestedTopic[] }>();
  useEffect(() => {
    if (name === undefined) return;
    let isLatest = true;
    const show = (topics: readonly SuggestedTopic[]) => isLatest && setFound({ name, topics });
    const timer = setTimeout(() => suggestTopics(name, most).then(show, () => show([])), typingPauseMs);
    return () => {
      isLatest = false;
      clearTimeout(timer);
    };
  }, [name, most]);
  return found?.name === name ? found?.topics : undefined;
}
