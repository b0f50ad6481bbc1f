import { useEffect, useRef } from 'react';
import { plazaClient } from '@/market/publish/plazaClient';
import { diffMktSubmission, readMktSubmission } from '@/market/publish/submissionState';
import { listOwnWorks } from '@/market/requests/own';
import type { TtsHistoryEntry } from '../records';
import { ttsHistoryStore } from '../stores/ttsHistory';

/** Asks the plaza what became of a speech that was handed in, and notes it in the history. Fails silently. */
export function useSyncPlazaSubmission(entry: TtsHistoryEntry | undefined, enabled: boolean): void {
  const id = entry?.id;
  const submission =
    enabled && plazaClient.isMarketplaceAvailable() && readMktSubmission(entry?.mktSubmission);
  const known = submission ? JSON.stringify(submission) : undefined;
  const written = useRef<string>(undefined);
  useEffect(() => {
    if (!id || !known || written.current === known) return;
    let isCurrent = true;
    const read: ReturnType<typeof readMktSubmission> = JSON.parse(known);
    listOwnWorks({ status: 'all', page: 1, page_size: 100 })
      .then(async ({ items }) => {
        const news = isCurrent && read && diffMktSubmission(read, items);
        if (!news) return;
        const merged = { ...read, ...news };
        written.current = JSON.stringify(readMktSubmission(merged));
        await ttsHistoryStore.patch(id, { mktSubmission: merged });
      })
      .catch(() => {});
    return () => {
      isCurrent = false;
    };
  }, [id, known]);
}
