import type { GatewayEnvelope, ProxyResponse } from '../results';

/** The account site's record of a user, as every login and the user reads answer it. */
export interface GatewayUser {
  id: number;
  username: string;
  display_name?: string;
  email?: string;
  phone?: string;
  role?: number;
  status?: number;
  /** Balance and spent quota, in the site's quota units. */
  quota?: number;
  used_quota?: number;
  access_token?: string;
}

/** Desktop logins show no captcha; the browser edition's do. The host takes no notice of it. */
export interface CaptchaAnswer {
  captchaToken?: string;
}

/** Header names to values. Blank values are not sent. */
export type ProxyHeaders = Record<string, string | undefined>;

export interface ProxyUpload {
  url: string;
  fileName: string;
  mimeType: string;
  buffer: Uint8Array;
  /** "file" when missing. */
  fieldName?: string;
  extraFields?: Record<string, string>;
  timeoutMs?: number;
}

export interface MultipartFile {
  fieldName: string;
  fileName: string;
  mimeType: string;
  buffer: Uint8Array;
}

export interface ProxyMultipart {
  url: string;
  headers?: ProxyHeaders;
  fields?: Record<string, string>;
  files: MultipartFile[];
}

type ProxyGet = (fullPath: string, accountId: string, systemToken: string) => Promise<GatewayEnvelope>;
type ProxySend = (
  fullPath: string,
  body: unknown,
  accountId: string,
  systemToken: string,
) => Promise<GatewayEnvelope>;

declare module './api' {
  interface HostApi {
    /** On success `cookies` holds the session cookie header. */
    apiProxyLogin(
      username: string,
      password: string,
      captcha?: CaptchaAnswer,
    ): Promise<GatewayEnvelope<GatewayUser>>;
    apiProxyGetUserSelf(accountId: string, cookieHeader: string): Promise<GatewayEnvelope<GatewayUser>>;
    apiProxyGetUserSelfWithToken(
      accountId: string,
      systemToken: string,
    ): Promise<GatewayEnvelope<GatewayUser>>;
    /** `data` is the system token. Older sites answer a list of tokens. */
    apiProxyGetUserToken(accountId: string, cookieHeader: string): Promise<GatewayEnvelope>;
    apiProxyRevokeUserToken(accountId: string, systemToken: string): Promise<GatewayEnvelope>;
    /** The first 100 API keys, as a list or under `items`. */
    apiProxyGetTokenList(accountId: string, systemToken: string): Promise<GatewayEnvelope>;
    /** `data.key` is the whole key; `status` the HTTP status, 429 when keys were revealed too often. */
    apiProxyGetTokenKey(
      accountId: string,
      systemToken: string,
      keyId: number | string,
    ): Promise<GatewayEnvelope<{ key: string }>>;
    apiProxyCreateToken(
      accountId: string,
      systemToken: string,
      name: string,
      groups?: string,
    ): Promise<GatewayEnvelope>;
    apiProxyDeleteToken(
      accountId: string,
      systemToken: string,
      keyId: number | string,
    ): Promise<GatewayEnvelope>;
    /** `data` is the invite code. */
    apiProxyGetUserAff(accountId: string, systemToken: string): Promise<GatewayEnvelope<string>>;
    apiProxyGetInviteRebateSummary(accountId: string, systemToken: string): Promise<GatewayEnvelope>;

    /** Any address that the page names; actions on the user's funds are refused. */
    apiProxyPost(
      url: string,
      headers?: ProxyHeaders,
      body?: string,
      timeoutMs?: number,
    ): Promise<ProxyResponse>;
    apiProxyGet(url: string, headers?: ProxyHeaders, timeoutMs?: number): Promise<ProxyResponse>;
    apiProxyUploadFile(upload: ProxyUpload): Promise<ProxyResponse>;
    apiProxyPostMultipart(request: ProxyMultipart): Promise<ProxyResponse>;

    /**
     * Fixed families of the account site's paths, query included. Everything else is refused; an expired session
     * answers `__status` 401.
     */
    apiProxyBillingGet: ProxyGet;
    apiProxyRealPersonGet: ProxyGet;
    apiProxyRealPersonPost: ProxySend;
    apiProxySecretCodeGet: ProxyGet;
    apiProxySecretCodePost: ProxySend;
    apiProxyDistributionGet: ProxyGet;
    apiProxyDistributionPost: ProxySend;
    apiProxyDistributionPut: ProxySend;
    apiProxyTradeWalletGet: ProxyGet;
    apiProxyCheckinGet: ProxyGet;
    apiProxyCheckinPost: ProxySend;
  }
}
