import { readApiConfig } from '@/account/apiConfig';
import { useAuthState } from '@/account/authState';
import { noTokenText } from '@/account/keys/requireGatewayKey';
import { type ApiProviderId, apiProviderOptions } from '../catalogue/choices';

/** The channel that a provider id stands for. Those that only serve single features count as the maker's gateway. */
export const normalizeChannel = (provider: unknown): ApiProviderId =>
  apiProviderOptions.find(({ id }) => id === provider)?.id ?? 'parlo';

export const currentChannel = (): ApiProviderId => normalizeChannel(readApiConfig().currentApiProvider);

/** The reason why no run on a channel can succeed now: asked before several runs start, or runs that nobody watches. */
export function describeNotReady(channel: ApiProviderId): string | undefined {
  if (!useAuthState.getState().isAuthenticated) return '请先登录后再执行';
  return channel === 'parlo' && !readApiConfig().parloApiKey.trim() ? noTokenText : undefined;
}
