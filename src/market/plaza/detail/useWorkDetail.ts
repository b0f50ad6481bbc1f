import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { fetchWorkDetail } from '../../requests/browse';
import { fetchGatedContent } from '../../requests/content';
import { PLAZA_AUCTION, PLAZA_PROMPT, trackPlazaDetail } from '../plazaTelemetry';
import { createWorkLoader } from './workLoader';

/** One work of the marketplace. Key the component by the work: another one needs a loader of its own. */
export function useWorkDetail(templateId: string, { prefetchFull = false } = {}) {
  const [{ store, reload, refresh, retryFull }] = useState(() =>
    createWorkLoader({
      fetchDetail: () => fetchWorkDetail(templateId),
      fetchContent: () => fetchGatedContent(templateId),
      prefetchFull,
      onLoaded: ({ listing_kind, mode }) =>
        trackPlazaDetail({
          featureKey: listing_kind === 'auction' ? PLAZA_AUCTION : PLAZA_PROMPT,
          itemKind: mode,
        }),
    }),
  );
  useEffect(() => void reload(), [reload]);
  return { ...useStore(store), reload, refresh, retryFull };
}
