import { errorCode, errorMessage } from '@/common/errors';
import { isRecord } from '@/common/isRecord';
import { createLog } from '@/common/log';
import { readIdentity } from '@/platform/identity';
import { callMarketplaceApi } from '@/platform/marketplaceApi';
import { accountSiteBaseUrl } from '../site';

export const shareLog = createLog('授权发送');
export const assetsLog = createLog('全素材授权');

export interface ProjectAuthorization {
  /** The editors' platform may read the project's name and originality. */
  shareAuthorized: boolean;
  /** The account's wish, for all its projects. */
  skipSharePrompt: boolean;
  /** The product may read the project's nodes and media. It can't be withdrawn. */
  assetsAuthorized: boolean;
}

const pathOf = (systemId: string) => `/api/projects/${encodeURIComponent(systemId)}/authorization`;

export const readProjectAuthorization = (systemId: string) =>
  callMarketplaceApi<ProjectAuthorization>('GET', pathOf(systemId));

export const authorizeProjectShare = (systemId: string, skipSharePrompt: boolean) =>
  callMarketplaceApi('POST', `${pathOf(systemId)}/share`, { skipSharePrompt });

export const authorizeProjectAssets = (systemId: string) =>
  callMarketplaceApi('POST', `${pathOf(systemId)}/assets`, {});

/** Whether this user or edition has no such service. A fault of the network never counts as that. */
export const isAuthorizationUnavailable = (error: unknown) =>
  ['NO_IDENTITY', 'PLATFORM_UNSUPPORTED'].includes(errorCode(error) ?? '');

export const describeAuthorizationError = (error: unknown) =>
  errorCode(error) === 'NO_IDENTITY' ? '请先登录再授权' : `授权失败：${errorMessage(error, '请稍后重试')}`;

/** The `data` of the site's answer; nothing when the site refuses. */
async function readSiteData(path: string, headers: Record<string, string> = {}) {
  const response = await fetch(accountSiteBaseUrl() + path, {
    headers: { Accept: 'application/json', ...headers },
    signal: AbortSignal.timeout(8000),
  });
  const body: unknown = response.ok ? await response.json() : undefined;
  return isRecord(body) && body.success !== false && isRecord(body.data) ? body.data : undefined;
}

/** Whether the account is known to the mini program, and the picture by which that is found. */
export interface BindStatus {
  state: 'bound' | 'unbound';
  qrUrl: string;
}

export async function fetchBindStatus(): Promise<BindStatus> {
  const unbound = { state: 'unbound', qrUrl: '' } as const;
  try {
    const { apiId, authToken } = readIdentity();
    const status = await readSiteData('/api/user/tavrel/bind/status', {
      'Content-Type': 'application/json',
      'new-api-user': apiId,
      Authorization: `Bearer ${authToken}`,
    });
    const { Bound, bound, miniprogram_qr } = status ?? {};
    return {
      state: Bound || bound ? 'bound' : 'unbound',
      qrUrl: typeof miniprogram_qr === 'string' ? miniprogram_qr : '',
    };
  } catch (error) {
    shareLog.warn('绑定状态查询失败（按未绑定给引导）', error);
    return unbound;
  }
}

/** Empty where the installation has none. A failure is told apart: nobody can agree to what he couldn't read. */
export async function fetchAssetsAgreement(): Promise<string> {
  const agreement = await readSiteData('/api/tavrel/assets_agreement');
  if (!agreement) throw new Error('no answer of the site');
  const text = typeof agreement.text === 'string' ? agreement.text.trim() : '';
  return text.replace(/(\r?\n){2,}/g, '\n\n');
}
