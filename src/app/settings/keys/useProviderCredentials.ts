import { useDashScopeKey } from './useDashScopeKey';
import { useJimengSessionId } from './useJimengSessionId';
import { useTavrelLegacyKey } from './useTavrelLegacyKey';

/** The credentials of the channels beside the maker's gateway and Ark. */
export function useProviderCredentials() {
  return { legacy: useTavrelLegacyKey(), dashScope: useDashScopeKey(), jimeng: useJimengSessionId() };
}
