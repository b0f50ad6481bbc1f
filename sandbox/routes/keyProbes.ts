import type { SandboxContext } from '../context';
import { Refusal } from '../refusal';
import { json, type SandboxRequest } from '../router';
import { isKnownKey, type SiteState } from '../site/state';

/** Refuses any key but those of accounts, and the one that the practice page lists for typing. */
export function requireKnownKey(site: SiteState, { bearer }: SandboxRequest): void {
  if (isKnownKey(site, bearer)) return;
  throw new Refusal('the API key is not valid', 401, 'invalid_api_key');
}

/** The lists of models, which the settings ask for to prove a key. */
export function addKeyProbeRoutes({ router, site }: SandboxContext): void {
  const lists = {
    '/v1/models': 'gpt-image-2',
    '/ark/api/v3/models': 'doubao-seedance-2-0',
    '/ark-overseas/api/v3/models': 'dreamina-seedance-2-0',
  };
  for (const [path, id] of Object.entries(lists)) {
    router.on(`GET ${path}`, request => {
      requireKnownKey(site, request);
      return json({ object: 'list', data: [{ id, object: 'model' }] });
    });
  }
}
