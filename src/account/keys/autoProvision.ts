import type { GatewayTokenEntry } from './gatewayTokens';
import { isRefusedKey } from './parloKey';

type ProvisionFailure =
  'no-credentials' | 'fetch-failed' | 'no-initial-token' | 'resolve-failed' | 'probe-failed' | 'invalid-key';

export type ProvisionResult = { ok: true } | { ok: false; reason: ProvisionFailure };

export interface ProvisionOptions {
  accountId: string;
  systemToken: string;
  preferredTokenId?: string;
  fetchTokenList(): Promise<GatewayTokenEntry[]>;
  resolveFullKey(id: number | string): Promise<string>;
  probeKey(key: string): Promise<{ ok: boolean; status?: number }>;
  persist(key: string, id: number | string): void;
  onTokens?(tokens: GatewayTokenEntry[]): void;
}

/** Picks one of the account's tokens, proves its key and saves it, so that a new user needs no settings. */
export async function autoProvisionParloKey(options: ProvisionOptions): Promise<ProvisionResult> {
  const fail = (reason: ProvisionFailure): ProvisionResult => ({ ok: false, reason });
  if (!options.accountId || !options.systemToken) return fail('no-credentials');

  const tokens = await options.fetchTokenList().catch(() => undefined);
  if (!tokens) return fail('fetch-failed');
  options.onTokens?.(tokens);

  const preferred = tokens.find(({ id }) => id !== undefined && String(id) === options.preferredTokenId);
  const id = (preferred ?? tokens.find(({ name }) => name.includes('初始令牌')))?.id;
  if (id === undefined) return fail('no-initial-token');

  const key = await options.resolveFullKey(id).catch(() => undefined);
  if (key === undefined) return fail('resolve-failed');

  const probe = await options.probeKey(key).catch(() => undefined);
  if (!probe?.ok) return fail(probe && isRefusedKey(probe) ? 'invalid-key' : 'probe-failed');
  options.persist(key, id);
  return { ok: true };
}
