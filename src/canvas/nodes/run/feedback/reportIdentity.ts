import { type ApiProvider, readApiConfig } from '@/account/apiConfig';
import { readCachedTokens, readLegacyTokens } from '@/account/keys/gatewayTokens';
import { isManualParloKey, readSavedTokenId } from '@/account/keys/parloKey';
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

interface KeyInUse {
  key?: string;
  isTyped?: boolean;
  tokenName?: string;
}

function readKeySettingsForReport(provider: ApiProvider): KeyInUse {
  const config = readApiConfig();
  switch (provider) {
    case 'parlo':
      return {
        key: config.parloApiKey,
        isTyped: isManualParloKey(),
        tokenName: readCachedTokens().find(({ id }) => String(id) === readSavedTokenId())?.name,
      };
    case 'tavrel': {
      const bare = (key: string) => key.replace(/^sk-/, '');
      return {
        key: config.tavrelApiKey,
        isTyped: readSetting(settingsKeys.tavrelKeyMode) === 'input',
        tokenName: readLegacyTokens().find(({ key }) => bare(key) === bare(config.tavrelApiKey))?.name,
      };
    }
    case 'volcengine':
      return { key: config.volcengineApiKey };
    case 'alibaba':
      return { key: config.alibabaCloudApiKey };
    default:
      return {};
  }
}

function describeKey({ key, isTyped, tokenName }: KeyInUse): string {
  if (!key) return '未配置';
  // Four characters of a short key would be too much of it.
  const masked = `****${key.length >= 12 ? key.slice(-4) : ''}`;
  return isTyped ? `手动填写（${masked}）` : (tokenName ?? masked);
}

/** Without a provider, that of the settings. */
export function describeApiKeyForReport(keyProvider?: unknown): ReportIdentity {
  const provider = isProvider(keyProvider) ? keyProvider : readApiConfig().currentApiProvider;
  const apiId = userService.getCurrentUser()?.apiId ?? 0;
  return {
    userId: Number.isFinite(apiId) && apiId > 0 ? apiId : undefined,
    keyLabel: `${providerLabels[provider]} · ${describeKey(readKeySettingsForReport(provider))}`,
  };
}
