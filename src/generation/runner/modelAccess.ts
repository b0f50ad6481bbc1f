import { type ApiConfig, readApiConfig } from '@/account/apiConfig';
import type { NodeMode } from '@/canvas/model/records';
import { arkBase, makerBase, productBase } from '@/models/contract/endpoints';
import type { ProviderId } from '@/models/contract/modelConfig';
import { getKeyProviderForModel, resolveModelRoute } from '@/models/definitions/modelRoutes';
import type { GenerationTaskState } from '../records';

/** The provider whose key pays for a run. */
type KeyProvider = 'parlo' | 'volcengine' | 'tavrel';

const providers = {
  parlo: { key: 'parloApiKey', endpoint: 'parloEndpoint', base: makerBase },
  volcengine: { key: 'volcengineApiKey', endpoint: 'volcengineApiEndpoint', base: arkBase },
  tavrel: { key: 'tavrelApiKey', endpoint: 'tavrelApiEndpoint', base: productBase },
} as const;

const keyProviderOf = (id: ProviderId): KeyProvider =>
  id === 'parlo' || id === 'volcengine' ? id : 'tavrel';

const hasSoraKey = (model: string, config: ApiConfig) =>
  model.startsWith('sora-') && config.soraApiKey !== '';

function accessOf(model: string, providerId: ProviderId, config: ApiConfig) {
  const { key, endpoint, base } = providers[keyProviderOf(providerId)];
  return {
    apiKey: hasSoraKey(model, config) ? config.soraApiKey : config[key],
    apiEndpoint: base(config[endpoint]),
  };
}

/** The key and the gateway that serve a model when no provider was chosen. */
export const resolveAccessForModel = (model: string, config = readApiConfig()) =>
  accessOf(model, getKeyProviderForModel(model), config);

/** The provider to which a run goes, with the address and the key. */
export function routeRun(model: string, mode: NodeMode, config = readApiConfig()) {
  const { providerId, apiModelId } = resolveModelRoute(model, undefined, config.currentApiProvider);
  const routed = accessOf(model, providerId, config);
  const own = resolveAccessForModel(model, config);
  // Text models have no definition that a route could read, and audio has one gateway.
  const isRouted = mode === 'IMAGE' || mode === 'VIDEO';
  const payer = isRouted ? providerId : getKeyProviderForModel(model);
  return {
    providerId,
    apiModelId,
    routed,
    own,
    used: isRouted ? routed : own,
    keyProvider: hasSoraKey(model, config) ? undefined : keyProviderOf(payer),
  };
}

/** Whether a task is on the bill that the user has with another service, whoever is logged in. */
export const isPaidWithOwnKey = ({ model, provider }: Pick<GenerationTaskState, 'model' | 'provider'>) =>
  hasSoraKey(model, readApiConfig()) || keyProviderOf(provider ?? getKeyProviderForModel(model)) !== 'parlo';

/**
 * Where a stored task may be asked for, and with which key. The address in a node can come from anybody's project, and
 * the question carries the user's key: it counts only when it is the provider's own or the one that the user has set.
 */
export function accessForTask(
  { model, provider, apiEndpoint: stored }: Pick<GenerationTaskState, 'model' | 'provider' | 'apiEndpoint'>,
  config = readApiConfig(),
) {
  const payer = provider ?? getKeyProviderForModel(model);
  const { base } = providers[keyProviderOf(payer)];
  const { apiKey, apiEndpoint } = accessOf(model, payer, config);
  return { apiKey, apiEndpoint: stored && base(stored) === base() ? base() : apiEndpoint };
}

/** A gateway wants the key for the media that it serves itself. No other site gets it. */
export function downloadHeadersFor(
  url: string,
  model: string,
  apiKey: string,
  config = readApiConfig(),
): Record<string, string> | undefined {
  if (!apiKey || !URL.canParse(url)) return undefined;
  const { routed, own } = routeRun(model, 'IMAGE', config);
  const isOwn = [routed, own].some(
    access =>
      access.apiKey === apiKey &&
      URL.canParse(access.apiEndpoint) &&
      new URL(access.apiEndpoint).origin === new URL(url).origin,
  );
  return isOwn ? { Authorization: `Bearer ${apiKey}` } : undefined;
}
