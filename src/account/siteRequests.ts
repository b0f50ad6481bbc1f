import { errorMessage } from '@/common/errors';
import type { AccountCredentials, GatewayEnvelope } from '@/common/results';
import { apiFetch } from '@/platform/apiFetch';
import { emitTokenUpdated } from '@/platform/identity';
import { type RecoveryAnswer, recoveredCredentials } from '@/platform/tokenRecoverer';
import { recoverTavrelSession } from './desktopSession';

/** NETWORK: no usable answer. AUTH: the login is missing or no longer accepted. BUSINESS: the site refused. */
export type AccountErrorKind = 'NETWORK' | 'AUTH' | 'BUSINESS';

/** What every account-site call throws; the message is for the user. */
export class AccountApiError extends Error {
  override name = 'AccountApiError';

  constructor(
    message: string,
    readonly kind: AccountErrorKind,
  ) {
    super(message);
  }
}

export interface RecoveryOptions {
  recoverTavrelSession?(rejectedToken: string): Promise<RecoveryAnswer>;
  announce?(credentials: AccountCredentials): void;
}

const rejectedTokenTexts = /access token|invalid tokens?|token is invalid|令牌无效|无效令牌/i;

export const isAuthError = (error: unknown): boolean =>
  error instanceof Error && 'kind' in error && error.kind === 'AUTH';

const isAuthFailure = (error: unknown) => isAuthError(error) || rejectedTokenTexts.test(errorMessage(error));

/** Runs a call that needs the account; when the site rejects its token, once more with a renewed one. */
export async function withTokenRecovery<Answer>(
  call: (credentials: AccountCredentials) => Promise<Answer>,
  credentials: AccountCredentials,
  { recoverTavrelSession: recover = recoverTavrelSession, announce = emitTokenUpdated }: RecoveryOptions = {},
): Promise<Answer> {
  try {
    return await call(credentials);
  } catch (error) {
    if (!isAuthFailure(error)) throw error;
    const renewed = recoveredCredentials(await recover(credentials.systemToken).catch(() => undefined));
    // Somebody else may have logged in meanwhile, and must not get the last user's code or check-in.
    if (renewed?.accountId !== credentials.accountId) throw error;
    try {
      announce(renewed);
    } catch {
      // The token is renewed whether or not somebody listens.
    }
    return call(renewed);
  }
}

export type SiteMethod = 'GET' | 'POST' | 'PUT';

type ProxySend = (
  path: string,
  body: unknown,
  accountId: string,
  systemToken: string,
) => Promise<GatewayEnvelope>;

/** The host's allow-listed proxy of one family of paths. */
export interface SiteProxy {
  get(path: string, accountId: string, systemToken: string): Promise<GatewayEnvelope>;
  post?: ProxySend;
  put?: ProxySend;
}

export interface SiteClientOptions {
  /** Desktop edition; without it requests go through `fetchImpl`, to the page's own origin. */
  hostProxy?: SiteProxy;
  fetchImpl?(address: string, init: RequestInit): Promise<Response>;
  /** Sent as `Accept-Language` by `fetchImpl`. */
  language?: string;
  expiredText?: string;
  /** The host proxy gets the query of a POST too. */
  proxyPostQuery?: boolean;
  recoveryDeps?: RecoveryOptions;
  /** The client's own kind of `AccountApiError`. */
  ErrorClass?: new (
    message: string,
    kind: AccountErrorKind,
  ) => Error;
}

export type SiteQuery = Record<string, string | number | boolean | null | undefined>;

/** "?" and the pairs that have a value, in their order; empty without any. */
export function queryText(query: object = {}): string {
  const pairs = Object.entries(query).filter(([, value]) => value != null && value !== '');
  const text = new URLSearchParams(pairs.map(([name, value]) => [name, String(value)])).toString();
  return text && `?${text}`;
}

export interface SiteRequest {
  query?: SiteQuery;
  body?: unknown;
}

/** The one request pattern of the account site's user API. A call answers the envelope's `data`. */
export function createSiteClient({
  hostProxy,
  fetchImpl = apiFetch,
  language,
  expiredText = '未登录或会话已过期，请重新登录',
  proxyPostQuery = false,
  recoveryDeps,
  ErrorClass = AccountApiError,
}: SiteClientOptions) {
  const networkError = (error: unknown) => new ErrorClass(errorMessage(error, '网络请求失败'), 'NETWORK');

  async function throughHost(
    proxy: SiteProxy,
    method: SiteMethod,
    path: string,
    { query, body }: SiteRequest,
    { accountId, systemToken }: AccountCredentials,
  ): Promise<GatewayEnvelope> {
    if (method === 'GET') return proxy.get(path + queryText(query), accountId, systemToken);
    const send = method === 'PUT' ? proxy.put : proxy.post;
    if (!send) throw new Error(`no ${method} for ${path}`);
    return send(proxyPostQuery ? path + queryText(query) : path, body, accountId, systemToken);
  }

  async function throughFetch(
    method: SiteMethod,
    path: string,
    { query, body }: SiteRequest,
    { accountId, systemToken }: AccountCredentials,
  ): Promise<GatewayEnvelope> {
    const response = await fetchImpl(path + queryText(query), {
      method,
      headers: {
        'Content-Type': 'application/json',
        Accept: 'application/json',
        ...(language && { 'Accept-Language': language }),
        'New-Api-User': accountId,
        Authorization: `Bearer ${systemToken}`,
      },
      body: method === 'GET' ? undefined : JSON.stringify(body),
    }).catch(error => {
      throw networkError(error);
    });
    if (response.status === 401) throw new ErrorClass(expiredText, 'AUTH');
    if (!response.ok) throw new ErrorClass(`HTTP ${response.status}`, 'NETWORK');
    return response.json().catch(() => {
      throw new ErrorClass('解析响应失败', 'NETWORK');
    });
  }

  function unwrap(envelope: GatewayEnvelope | null | undefined): unknown {
    if (envelope?.__status === 401) throw new ErrorClass(envelope.message || expiredText, 'AUTH');
    if (!envelope || envelope.success === false) {
      const kind = envelope?.__status === 0 ? 'NETWORK' : 'BUSINESS';
      throw new ErrorClass(envelope?.message || '请求失败', kind);
    }
    return envelope.data;
  }

  return async function request<Data = unknown>(
    method: SiteMethod,
    path: string,
    credentials: AccountCredentials,
    given: SiteRequest = {},
  ): Promise<Data> {
    if (!credentials.accountId || !credentials.systemToken) {
      throw new ErrorClass('账户未登录或缺少凭证', 'AUTH');
    }
    const call = async (current: AccountCredentials) => {
      const envelope = hostProxy
        ? await throughHost(hostProxy, method, path, given, current).catch(error => {
            throw networkError(error);
          })
        : await throughFetch(method, path, given, current);
      return unwrap(envelope) as Data;
    };
    return withTokenRecovery(call, credentials, recoveryDeps);
  };
}
