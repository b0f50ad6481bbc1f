import { useApiConfigStore } from '@/account/apiConfig';
import type { NodeMode } from '@/canvas/model/records';
import { installationAddresses } from '@/common/installation';
import type { ApiProviderId } from './choices';
import { getHiddenModelIds, isModelVisible } from './groups/visibility';
import { type CatalogModel, modelCatalog } from './modelCatalog';

const bare = (address: string) => address.trim().replace(/\/+$/, '');

/** The user has set another address for Ark than its own. */
export function hasOwnArkEndpoint(): boolean {
  const endpoint = bare(useApiConfigStore.getState().volcengineApiEndpoint);
  return endpoint !== '' && endpoint !== bare(installationAddresses().arkBase);
}

/** Ark's own address serves its video models; the others need an endpoint that the user has set. */
const passesVolcengineEndpointCheck = ({ mode, providers }: CatalogModel): boolean =>
  !providers.volcengine || mode === 'VIDEO' || hasOwnArkEndpoint();

export const isServedBy = ({ providers }: CatalogModel, provider: ApiProviderId): boolean =>
  provider in providers || (provider === 'tavrel' && 'midjourney' in providers);

/** The models that the user and the agent can choose from on a channel. */
export function listOfferedModels(provider: ApiProviderId, mode: NodeMode): CatalogModel[] {
  const hidden = getHiddenModelIds();
  return modelCatalog.filter(
    model =>
      model.mode === mode &&
      !model.config.hidden &&
      isModelVisible(model.id, hidden) &&
      isServedBy(model, provider) &&
      passesVolcengineEndpointCheck(model),
  );
}
