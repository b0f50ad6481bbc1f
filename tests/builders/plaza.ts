import { vi } from 'vitest';
import type { PlazaClient } from '@/console/options/plaza';

/** A marketplace without favourites that takes styles for review. */
export function fakePlaza() {
  const underReview = async () => ({ id: 'shared', review_status: 'pending' });
  return {
    isMarketplaceAvailable: () => true,
    listFavorites: vi.fn<PlazaClient['listFavorites']>(async () => []),
    listPlazaTypes: async () => [{ id: 3, slug: 'style' }],
    readAppVersion: async () => '1.0.0',
    createPlazaTemplate: vi.fn<PlazaClient['createPlazaTemplate']>(underReview),
    resubmitPlazaTemplate: vi.fn<PlazaClient['resubmitPlazaTemplate']>(underReview),
    listMyPlazaWorks: vi.fn<PlazaClient['listMyPlazaWorks']>(async () => ({ items: [] })),
    uploadCustomPresetCover: vi.fn<PlazaClient['uploadCustomPresetCover']>(),
  } satisfies PlazaClient;
}
