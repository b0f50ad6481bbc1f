/*
 * Reads a submission back from untyped storage and compares it with what the plaza lists. The
 * comparison yields only the fields that changed, or null when there is nothing to update.
 */
import { isRecord } from '@/common/isRecord';
import type { MktWork } from '../records';
import type { MktSubmission } from './submission';

const reviewStatuses = ['pending', 'approved', 'rejected'] as const;
const listingStatuses = ['listed', 'unlisted'] as const;

/** A stored submission, as far as it can be relied on. */
export function readMktSubmission(stored: unknown): MktSubmission | null {
  if (!isRecord(stored)) return null;
  const templateId = typeof stored.templateId === 'string' ? stored.templateId.trim() : '';
  const reviewStatus = reviewStatuses.find(status => status === stored.reviewStatus);
  // Id and review status are indispensable. The other fields fall back to a default or are left
  // out one by one.
  if (!templateId || !reviewStatus) return null;
  const listingStatus = listingStatuses.find(status => status === stored.listingStatus);
  return {
    templateId,
    reviewStatus,
    kind: stored.kind === 'sale' ? 'sale' : 'share',
    at: Number.isFinite(stored.at) ? Number(stored.at) : 0,
    ...(listingStatus && { listingStatus }),
    ...(stored.takenDown === true && { takenDown: true }),
    ...(stored.transferred === true && { transferred: true }),
    ...(typeof stored.title === 'string' && { title: stored.title }),
    ...(typeof stored.contentHash === 'string' && { contentHash: stored.contentHash }),
  };
}

/** What the plaza says of a submission by now, as far as it is news. */
export function diffMktSubmission(
  submission: MktSubmission,
  works: readonly MktWork[],
): Partial<MktSubmission> | null {
  // A work that isn't in the list yields null, the same as no news: its absence is not taken for a
  // removal.
  const work = works.find(({ id }) => id === submission.templateId);
  if (!work) return null;
  // Undefined means that the plaza didn't mention a field; a null taken_down_at, in contrast,
  // becomes false.
  const told: Partial<MktSubmission> = {
    reviewStatus: work.review_status,
    listingStatus: listingStatuses.find(status => status === work.listing_status),
    takenDown: work.taken_down_at === undefined ? undefined : Boolean(work.taken_down_at),
    transferred: work.ownership_transferred,
  };
  // A flag missing from the submission counts as false, so transferred: false is no news for a
  // record without it. A first listingStatus of 'listed' differs from false and is reported.
  const news = Object.entries(told).filter(
    ([field, value]) => value !== undefined && value !== (submission[field as keyof MktSubmission] ?? false),
  );
  return news.length > 0 ? Object.fromEntries(news) : null;
}
