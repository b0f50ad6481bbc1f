import { useApiConfigStore } from '@/account/apiConfig';
import { groupBy } from '@/canvas/model/lists';
import type { NodeMode } from '@/canvas/model/records';
import { installationAddresses } from '@/common/installation';
import { type ApiProviderId, apiProviderOptions } from '@/generation/catalogue/choices';
import { getPatchedGroups } from '@/generation/catalogue/groups/currentGroups';
import { getHiddenModelIds } from '@/generation/catalogue/groups/visibility';
import { type CatalogModel, modelCatalog } from '@/generation/catalogue/modelCatalog';
import { getTextModelBrand } from '@/generation/catalogue/textModels/brands';
import { getCurrentTextModelCatalog } from '@/models/text/catalogue/currentCatalogue';
import { getCurrentConfigs } from '@/platform/features/currentConfigs';

export interface ModelMenuGroup {
  isGroup: true;
  id: string;
  name: string;
  icon: string;
  color: string;
  description?: string;
  versions: { id: string; name: string; description?: string }[];
}

export type ModelMenuEntry = ModelMenuGroup | (CatalogModel & { isGroup?: false });

const bare = (address: string) => address.trim().replace(/\/+$/, '');

/** Ark's own address serves most of its video models; the others need an endpoint that the user has set. */
function passesVolcengineEndpointCheck({ id, mode, providers }: CatalogModel, endpoint: string): boolean {
  if (!providers.volcengine || (mode === 'VIDEO' && id !== 'volcengine-seedance-2-5')) return true;
  return bare(endpoint) !== '' && bare(endpoint) !== bare(installationAddresses().arkBase);
}

export const isServedBy = ({ providers }: CatalogModel, provider: ApiProviderId): boolean =>
  provider in providers || (provider === 'tavrel' && 'midjourney' in providers);

function byBrand(models: CatalogModel[]): ModelMenuEntry[] {
  const textModels = getCurrentTextModelCatalog();
  const brands = groupBy(models, model => getTextModelBrand(model.id, textModels));
  const branded = [...brands].flatMap(([name, versions]): ModelMenuEntry[] => {
    const [first, second] = versions;
    if (!name || !first) return [];
    const { icon, color } = first;
    return [
      second ? { isGroup: true, id: `text-group-${name.toLowerCase()}`, name, icon, color, versions } : first,
    ];
  });
  return [...branded, ...(brands.get(undefined) ?? [])];
}

function inPatchedGroups(models: CatalogModel[]): ModelMenuEntry[] {
  const { groups, topLevelOverrides } = getPatchedGroups();
  const singles = new Map(models.map(model => [model.id, model]));
  const shown = groups.flatMap(({ versions: all, ...group }): ModelMenuGroup[] => {
    const versions = all.filter(({ id }) => singles.delete(id));
    return versions.length > 0 ? [{ ...group, isGroup: true, versions }] : [];
  });
  const renamed = [...singles.values()].map(model => ({
    ...model,
    name: topLevelOverrides.get(model.id)?.name || model.name,
  }));
  return [...shown, ...renamed];
}

/** What the model menu lists for a provider and a mode. */
export function availableModels(provider: ApiProviderId, mode: NodeMode): ModelMenuEntry[] {
  const hidden = getHiddenModelIds();
  const endpoint = useApiConfigStore.getState().volcengineApiEndpoint;
  const models = modelCatalog.filter(
    model =>
      model.mode === mode &&
      !model.config.hidden &&
      !hidden.has(model.id) &&
      isServedBy(model, provider) &&
      passesVolcengineEndpointCheck(model, endpoint),
  );
  if (mode === 'TEXT') return byBrand(models);
  return provider === 'parlo' ? inPatchedGroups(models) : models;
}

export const availableModelIds = (provider: ApiProviderId, mode: NodeMode): string[] =>
  availableModels(provider, mode).flatMap(entry =>
    entry.isGroup ? entry.versions.map(({ id }) => id) : entry.id,
  );

/** Those that the back end allows, and the one in use. */
export function visibleApiProviders(current: ApiProviderId) {
  const allowed = getCurrentConfigs()['bottombar.providers.allowed'];
  return apiProviderOptions.filter(({ id }) => id === current || allowed.includes(id));
}
