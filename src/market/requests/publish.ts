import type { PlazaWork } from '@/console/options/plaza';
import { callMarketplaceApi } from '@/platform/marketplaceApi';
import { part } from './query';

export interface CreatedWork extends PlazaWork {
  review_status: 'pending' | 'approved' | 'rejected';
  /** The submission took the place of an earlier record of the same work. */
  resubmitted?: boolean;
  /** Topics that the platform has taken down. */
  rejected_tag_names?: string[];
}

/** The same work sent again, as after a lost answer, finds its first record. */
export const createTemplate = (payload: object) =>
  callMarketplaceApi<CreatedWork>('POST', '/api/mkt/templates', payload);

/** Changes a work and hands it in again. */
export const resubmitWork = (id: string, changes: object) =>
  callMarketplaceApi<CreatedWork>('PUT', `/api/mkt/templates/${part(id)}`, changes);
