import { useSyncExternalStore } from 'react';
import type { MenuItem } from '@/kit/overlays/MenuList';
import { canPublish, publishKinds } from '@/market/publish/publishCommands';
import type { MktSubmission } from '@/market/publish/submission';
import { readMktSubmission } from '@/market/publish/submissionState';
import { getSubmissionStatus } from '@/market/rules/status';
import { subscribeConfigs } from '@/platform/features/currentConfigs';
import type { TtsHistoryEntry } from '../records';
import { useSyncPlazaSubmission } from './useSyncPlazaSubmission';

export const useCanPublish = () => useSyncExternalStore(subscribeConfigs, canPublish);

function statusOf({ reviewStatus, kind, listingStatus, takenDown, transferred }: MktSubmission): string {
  if (transferred) return '已成交';
  if (takenDown) return '已下架';
  return getSubmissionStatus({
    review_status: reviewStatus,
    listing_kind: kind === 'sale' ? 'auction' : 'free',
    listing_status: listingStatus,
    published_at: null,
    auction: null,
  }).label;
}

/** The ways to the plaza, and how far the speech has come on them. Nothing where works can't be handed in. */
export function usePublishItems(
  entry: TtsHistoryEntry | undefined,
  onChoose: (kind: MktSubmission['kind']) => void,
): MenuItem[] {
  const isEnabled = useCanPublish();
  useSyncPlazaSubmission(entry, isEnabled);
  if (!isEnabled || !entry) return [];
  const submission = readMktSubmission(entry.mktSubmission);
  return publishKinds.map(({ kind, label, icon: Icon }) => ({
    key: kind,
    label,
    icon: <Icon size={14} />,
    hint: submission?.kind === kind ? statusOf(submission) : undefined,
    onSelect: () => onChoose(kind),
  }));
}
