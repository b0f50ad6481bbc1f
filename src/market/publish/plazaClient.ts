import type { PlazaClient, PlazaWork } from '@/console/options/plaza';
import { getCurrentConfigs } from '@/platform/features/currentConfigs';
import { isAccountFeatureEnabled } from '@/platform/identity';
import { platformHost } from '@/platform/platformHost';
import { customOptionsManager } from '@/storage/services';
import { listFavorites, listPromptTypes } from '../requests/browse';
import { listOwnWorks } from '../requests/own';
import { createTemplate, resubmitWork } from '../requests/publish';

const ownFreeWorks = async () => (await listOwnWorks({ kind: 'free', status: 'all', page_size: 100 })).items;

/**
 * The plaza knows a picture that is handed in twice, but no prompt. So when the answer is lost, the work is looked for
 * before the user can send it again.
 */
async function createPromptOnce(payload: { title?: string }): Promise<PlazaWork> {
  const known = new Set((await ownFreeWorks()).map(({ id }) => id));
  try {
    return await createTemplate(payload);
  } catch (error) {
    const works = await ownFreeWorks().catch(() => []);
    const created = works.find(({ id, title }) => !known.has(id) && title === payload.title);
    if (created) return created;
    throw error;
  }
}

/** The plaza as the console's option panels and the prompt library know it. */
export const plazaClient: PlazaClient = {
  isMarketplaceAvailable: () => getCurrentConfigs()['template.plaza.enabled'] && isAccountFeatureEnabled(),
  listFavorites,
  listPlazaTypes: listPromptTypes,
  readAppVersion: async () => (await platformHost.shell.getModuleVersion()).appVersion,
  createPlazaTemplate: createPromptOnce,
  resubmitPlazaTemplate: resubmitWork,
  listMyPlazaWorks: listOwnWorks,
  async uploadCustomPresetCover({ id, coverUrl = '' }) {
    const { hostMedium } = await import('./hostMedium');
    const url = await hostMedium(coverUrl, 'image');
    await customOptionsManager.markUploadedCover(id, url);
    return url;
  },
};
