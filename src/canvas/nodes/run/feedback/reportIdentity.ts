import { type ApiProvider, readApiConfig } from '@/account/apiConfig';
import { describeActiveKey } from '@/account/keys/describeActiveKey';
import { readCachedTokens, readLegacyTokens } from '@/account/keys/gatewayTokens';
import { isManualParloKey, readTokenIdInUse } from '@/account/keys/parloKey';
import { userService } from '@/account/userService';
import { readSetting, settingsKeys } from '@/common/settings';

/** Who ran a task, and with which key: enough for the support to find it, and never the key itself. */
export interface ReportIdentity {
  userId?: number;
  keyLabel?: string;
}

const providerLabels: Record<ApiProvider, string> = {
  parlo: '官方',
  tavrel: '旧版',
  volcengine: '火山方舟',
  alibaba: '阿里云百炼',
  jimeng: '即梦',
};

const isProvider = (value: unknown): value is ApiProvider =>
  typeof value === 'string' && Object.hasOwn(providerLabels, value);

function describeKey(provider: ApiProvider): string {
  const { parloApiKey, tavrelApiKey, volcengineApiKey, alibabaCloudApiKey: alibabaApiKey } = readApiConfig();
  const keys = { provider, parloApiKey, tavrelApiKey, volcengineApiKey, alibabaApiKey };
  const isTyped =
    (provider === 'parlo' && parloApiKey && isManualParloKey()) ||
    (provider === 'tavrel' && tavrelApiKey && readSetting(settingsKeys.tavrelKeyMode) === 'input');
  if (isTyped) return `手动填写（${describeActiveKey(keys)}）`;
  return describeActiveKey({
    ...keys,
    parloSavedTokenId: readTokenIdInUse(),
    parloTokenList: readCachedTokens(),
    tavrelTokenList: readLegacyTokens(),
  });
}

/** Names the user and the key for a report. Without a provider, the one in the settings counts. */
export function describeApiKeyForReport(keyProvider?: unknown): ReportIdentity {
  const provider = isProvider(keyProvider) ? keyProvider : readApiConfig().currentApiProvider;
  const apiId = userService.getCurrentUser()?.apiId ?? 0;
  return {
    userId: Number.isFinite(apiId) && apiId > 0 ? apiId : undefined,
    keyLabel: `${providerLabels[provider]} · ${describeKey(provider)}`,
  };
}
