import { TimeoutError, withTimeout } from '@/common/async';
import { errorMessage } from '@/common/errors';
import { readSetting, removeSetting, settingsKeys, writeSetting } from '@/common/settings';
import { platformHost } from '@/platform/platformHost';
import { getParloEndpoint, useApiConfigStore } from '../apiConfig';

export interface KeyProbeResult {
  ok: boolean;
  /** Only when an HTTP answer was seen. */
  status?: number;
  message: string;
}

export const isRefusedKey = ({ status }: { status?: number }) => status === 401 || status === 403;

function judge(status: number | undefined, detail: string): KeyProbeResult {
  if (status && status >= 200 && status < 300) return { ok: true, status, message: 'API Key 有效，连接成功' };
  const message = isRefusedKey({ status }) ? 'API Key 无效或已过期' : `测试失败：${detail}`;
  return { ok: false, status, message };
}

/** Proves a key with one request for the gateway's list of models. */
export async function probeParloKey(key: string): Promise<KeyProbeResult> {
  if (platformHost.kind === 'web') return { ok: false, message: '浏览器版不支持在本机验证 Key' };
  const address = `${getParloEndpoint()}/v1/models`;
  const headers = { Authorization: `Bearer ${key}`, Accept: 'application/json' };
  try {
    if (!platformHost.http.proxyFetch) {
      const { status, statusText } = await withTimeout(fetch(address, { headers }), 10_000, 'probe');
      return judge(status, `${status} ${statusText}`);
    }
    const answer = await platformHost.http.proxyFetch(address, headers);
    if (answer.success) return judge(200, '');
    return judge(
      Number(/HTTP\s+(\d+)/.exec(answer.error ?? '')?.[1]) || undefined,
      answer.error || '未知错误',
    );
  } catch (error) {
    if (error instanceof TimeoutError)
      return { ok: false, message: '连接超时（10s），请检查Parlo端点是否可达' };
    return { ok: false, message: `网络错误：${errorMessage(error, '无法连接到服务器')}` };
  }
}

export const isManualParloKey = () => readSetting(settingsKeys.parloKeySource) === 'manual';

/** The token that was chosen last, which may not have been saved. */
export const readSavedTokenId = () => readSetting(settingsKeys.parloSavedTokenId) ?? '';

/** The token whose key pays. Earlier versions noted only the one above. */
export const readTokenIdInUse = () => readSetting(settingsKeys.parloKeyTokenId) ?? readSavedTokenId();

/** Puts a key into use: that of one of the account's tokens, or without an id one that the user typed. */
export function saveParloKey(key: string, tokenId?: number | string): void {
  writeSetting(settingsKeys.parloKeySource, tokenId === undefined ? 'manual' : 'token');
  for (const key of [settingsKeys.parloSavedTokenId, settingsKeys.parloKeyTokenId]) {
    if (tokenId === undefined) removeSetting(key);
    else writeSetting(key, String(tokenId));
  }
  useApiConfigStore.getState().setParloApiKey(key);
}
