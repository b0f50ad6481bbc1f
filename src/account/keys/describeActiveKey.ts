import type { GatewayTokenEntry } from './gatewayTokens';

export interface KeyStatusInput {
  provider: string;
  parloApiKey?: string;
  /** "manual" for a key that was typed in. */
  parloKeySource?: string;
  parloSavedTokenId?: string;
  parloTokenList?: readonly GatewayTokenEntry[];
  tavrelApiKey?: string;
  tavrelTokenList?: readonly GatewayTokenEntry[];
  volcengineApiKey?: string;
  alibabaApiKey?: string;
}

const withoutPrefix = (key: string) => key.replace(/^sk-/, '');

/** The end of a short key would be most of it. */
const masked = (key: string) => `****${key.length >= 12 ? key.slice(-4) : ''}`;

function describeKey(key: string | undefined, token?: GatewayTokenEntry): string {
  return key ? token?.name || masked(key) : '未配置';
}

/** The key in use, by its token's name where it has one. No key is ever shown whole. */
export function describeActiveKey(input: KeyStatusInput): string {
  const {
    provider,
    parloKeySource,
    parloSavedTokenId,
    parloTokenList,
    tavrelApiKey = '',
    tavrelTokenList,
  } = input;
  switch (provider) {
    case 'parlo': {
      const token = parloTokenList?.find(({ id }) => String(id) === parloSavedTokenId);
      return describeKey(input.parloApiKey, parloKeySource === 'manual' ? undefined : token);
    }
    case 'tavrel':
      return describeKey(
        tavrelApiKey,
        tavrelTokenList?.find(({ key }) => withoutPrefix(key) === withoutPrefix(tavrelApiKey)),
      );
    case 'volcengine':
      return describeKey(input.volcengineApiKey);
    case 'alibaba':
      return describeKey(input.alibabaApiKey);
    default:
      return describeKey(undefined);
  }
}
