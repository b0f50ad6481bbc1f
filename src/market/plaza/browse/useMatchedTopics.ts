import { useEffect, useState } from 'react';
import { type SuggestedTopic, suggestTopics } from '../../requests/browse';

const waitMs = 200;
const maxTopics = 5;

/** The name that a search text means. */
export const topicNameOf = (keyword: string) => keyword.trim().replace(/^#/, '').trim();

/** Topics that match the search text; null until they were looked up. */
export function useMatchedTopics(keyword: string): readonly SuggestedTopic[] | null {
  const name = topicNameOf(keyword);
  const [found, setFound] = useState<{ name: string; topics: readonly SuggestedTopic[] }>();
  useEffect(() => {
    if (!name) return;
    let isLatest = true;
    const timer = setTimeout(async () => {
      const topics = await suggestTopics(name, maxTopics).catch(() => []);
      if (isLatest) setFound({ name, topics });
    }, waitMs);
    return () => {
      isLatest = false;
      clearTimeout(timer);
    };
  }, [name]);
  return name && found?.name === name ? found.topics : null;
}
