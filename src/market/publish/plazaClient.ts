import type { PlazaClient } from '@/console/options/plaza';
import { getCurrentConfigs } from '@/platform/features/currentConfigs';
import { isAccountFeatureEnabled } from '@/platform/identity';
import { platformHost } from '@/platform/platformHost';
import { customOptionsManager } from '@/storage/services';
import { addFavorite, listFavorites, listPromptTypes, removeFavorite } from '../requests/browse';
import { createTemplate, listOwnWorks, resubmitTemplate } from '../requests/publish';

/** The plaza as the console's option panels and the prompt library know it. */
export const plazaClient: PlazaClient = {
  isMarketplaceAvailable: () => getCurrentConfigs()['template.plaza.enabled'] && isAccountFeatureEnabled(),
  listFavorites,
  addFavorite,
  removeFavorite,
  listPlazaTypes: listPromptTypes,
  readAppVersion: async () => (await platformHost.shell.getModuleVersion()).appVersion,
  createPlazaTemplate: createTemplate,
  resubmitPlazaTemplate: resubmitTemplate,
  listMyPlazaWorks: listOwnWorks,
  async uploadCustomPresetCover({ id, coverUrl = '' }) {
    const { hostMedium } = await import('./hostMedium');
    const url = await hostMedium(coverUrl, 'image');
    await customOptionsManager.markUploadedCover(id, url);
    return url;
  },
};
