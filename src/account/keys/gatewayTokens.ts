import { isRecord } from '@/common/isRecord';
import type { GatewayEnvelope } from '@/common/results';
import { credentialNames, readJsonSetting, settingsKeys, writeJsonSetting } from '@/common/settings';
import { readCredential } from '@/platform/credentials';
import { platformHost } from '@/platform/platformHost';
import { useApiConfigStore } from '../apiConfig';
import { normalizeGatewayKey } from '../apiKeys';

/** One of the keys that an account owns on the account site. */
export interface GatewayTokenEntry {
  id?: number | string;
  /** Empty but in the legacy list: a whole key is asked for when it is needed. */
  key: string;
  name: string;
}

export interface TokenListing {
  reply: GatewayEnvelope;
  tokens: GatewayTokenEntry[];
}

function toTokenEntry(raw: unknown): GatewayTokenEntry {
  const { id, name, key, token } = isRecord(raw) ? raw : { key: raw, id: null, name: '', token: '' };
  return {
    id: typeof id === 'number' || typeof id === 'string' ? id : undefined,
    key: String(key || token || ''),
    name: (typeof name === 'string' && name) || '未命名令牌',
  };
}

const withoutKey = (entry: GatewayTokenEntry): GatewayTokenEntry => ({ ...entry, key: '' });

/** Versions of the site put the list in different places. */
function readTokenList({ success, data }: GatewayEnvelope): GatewayTokenEntry[] {
  if (!success || !data) return [];
  const places = isRecord(data) ? [data.items, data.data, data.rows, data.tokens] : [data];
  return (places.find(place => Array.isArray(place)) ?? []).map(toTokenEntry);
}

function requireAccount(): [accountId: string, systemToken: string] {
  const { tavrelAccountId, tavrelSystemToken } = useApiConfigStore.getState();
  if (!tavrelAccountId) throw new Error('请先登录以获取账户ID');
  if (!tavrelSystemToken) throw new Error('系统令牌为空，请尝试重新登录');
  return [tavrelAccountId, tavrelSystemToken];
}

export async function fetchTokenList(): Promise<TokenListing> {
  const reply = await platformHost.auth.apiProxyGetTokenList(...requireAccount());
  return { reply, tokens: readTokenList(reply) };
}

/** The site reveals only so many keys in a while. */
export async function resolveFullKey(tokenId: number | string): Promise<string> {
  const account = requireAccount();
  const id = Number(tokenId);
  if (!Number.isFinite(id) || id <= 0) throw new Error('选中的令牌缺少有效 id');
  const reply = await platformHost.auth.apiProxyGetTokenKey(...account, id);
  if (reply.status === 429) throw new Error(reply.message || '操作过于频繁，请稍后再试');
  if (!reply.success) throw new Error(reply.message || '获取完整 key 失败');
  const key = normalizeGatewayKey(reply.data?.key ?? '');
  if (!key) throw new Error('返回的 key 为空');
  return key;
}

export function readCachedTokens(): GatewayTokenEntry[] {
  return readJsonSetting<unknown[]>(settingsKeys.parloTokenList, Array.isArray, [])
    .map(toTokenEntry)
    .map(withoutKey);
}

export function cacheTokens(tokens: readonly GatewayTokenEntry[]): void {
  if (tokens.length > 0) writeJsonSetting(settingsKeys.parloTokenList, tokens.map(withoutKey));
}

/** The legacy list holds the keys themselves, so it lies in the credential store. */
export function readLegacyTokens(): GatewayTokenEntry[] {
  try {
    return JSON.parse(readCredential(credentialNames.legacyTokenList)).map(toTokenEntry);
  } catch {
    return [];
  }
}
