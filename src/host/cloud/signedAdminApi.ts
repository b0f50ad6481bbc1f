import type { AdminApiRequest, AdminApiResult } from '@/common/bridge/adminApi';
import { errorMessage } from '@/common/errors';
import { isRecord } from '@/common/isRecord';
import { createLog } from '@/common/log';
import { userAgent } from '../gateway/gateway';
import { type ExchangeAnswer, exchange, jsonOf } from '../http/exchange';
import type { Installation } from '../installation';
import { createInstallId } from './installId';
import { signatureHeaders } from './signature';

const log = createLog('adminApi');

const defaultTimeoutMs = 30_000;

/** The host's calls to the admin back end. One for the whole host, since they share what is known of its clock. */
export interface SignedAdminApi {
  /** Identifies this installation, also after restarts. Holds only characters that file names allow. */
  getOrCreateInstallId(): Promise<string>;
  /** The back end's clock in Unix seconds, as far as it is known. Credentials and their signatures go by it. */
  now(): number;
  /** Never rejects. */
  signedAdminApiFetch(request: AdminApiRequest): Promise<AdminApiResult>;
}

export interface AdminApiOptions {
  installation: Pick<Installation, 'adminSite' | 'adminSigningSecret'>;
  /** Where the installation's id is kept. */
  userData: string;
}

const localSeconds = () => Math.floor(Date.now() / 1000);

function retryAfterMs(header: string | undefined): number | undefined {
  if (!header) return undefined;
  const ms = /^\d+$/.test(header) ? Number(header) * 1000 : Date.parse(header) - Date.now();
  return ms >= 0 ? ms : undefined;
}

/** The answer as callers see it. Their own wait and the back end's clock come with it where the exchange has them. */
function resultOf(answer: ExchangeAnswer): AdminApiResult {
  const data = jsonOf(answer);
  const { statusCode: httpStatus, headers } = answer;
  const wait = retryAfterMs(headers['retry-after']);
  const date = Date.parse(headers.date ?? '');
  const exchanged = {
    httpStatus,
    ...(wait !== undefined && { retryAfterMs: wait }),
    ...(!Number.isNaN(date) && { serverTime: date }),
  };
  if (httpStatus >= 200 && httpStatus < 300) return { success: true, data, ...exchanged };

  const { error, serverTime, ...told } = isRecord(data) ? data : {};
  // Gateways and proxies tell code and message within the error.
  const { code, message } = isRecord(error)
    ? { ...told, ...error }
    : { code: told.code || error, message: told.message || error };
  return {
    success: false,
    code: String(code || 'INTERNAL_ERROR'),
    error: `[adminApi] ${message || `HTTP ${httpStatus}`}`,
    ...exchanged,
    ...(typeof serverTime === 'number' && { serverTime: serverTime * 1000 }),
  };
}

/** The back end's clock in Unix seconds, when it refused a request over a wrong time. */
function skewedClock(answer: ExchangeAnswer): number | undefined {
  const body = answer.statusCode === 401 ? jsonOf(answer) : undefined;
  if (!isRecord(body) || (body.code !== 'TIMESTAMP_SKEW' && body.error !== 'TIMESTAMP_SKEW'))
    return undefined;
  return typeof body.serverTime === 'number' ? body.serverTime : undefined;
}

export function createSignedAdminApi({ installation, userData }: AdminApiOptions): SignedAdminApi {
  let clockOffsetSec = 0;
  const now = () => localSeconds() + clockOffsetSec;

  async function sendAdminRequest(request: AdminApiRequest): Promise<ExchangeAnswer> {
    const { method, path, identitySource, authToken, apiId, timeoutMs = defaultTimeoutMs } = request;
    const body = method === 'GET' || request.body == null ? '' : JSON.stringify(request.body);
    return exchange(new URL(`${installation.adminSite}${path}`), {
      method,
      headers: {
        'User-Agent': userAgent,
        'Content-Type': 'application/json',
        ...(identitySource &&
          signatureHeaders(
            { method, path, body, identitySource, timestamp: now() },
            installation.adminSigningSecret,
          )),
        ...(apiId && { 'New-Api-User': apiId }),
        ...(authToken && { Authorization: `Bearer ${authToken}` }),
      },
      body: body || undefined,
      timeoutMs,
      idleTimeout: { ms: timeoutMs, message: '请求超时，请检查网络后重试' },
    });
  }

  return {
    getOrCreateInstallId: createInstallId(userData),
    now,
    async signedAdminApiFetch(request) {
      const { method, path } = request ?? {};
      // A path that doesn't begin with a slash would become a part of the host's name.
      if (!method || !String(path).startsWith('/')) {
        return {
          success: false,
          code: 'INVALID_PARAMS',
          error: '[adminApi] 参数不完整（method/path 必填）',
        };
      }
      try {
        const answer = await sendAdminRequest(request);
        const serverSeconds = skewedClock(answer);
        if (serverSeconds === undefined) return resultOf(answer);
        clockOffsetSec = serverSeconds - localSeconds();
        log.warn('TIMESTAMP_SKEW，纠偏后重试一次', { clockOffsetSec });
        return resultOf(await sendAdminRequest(request));
      } catch (error) {
        return { success: false, code: 'NETWORK_ERROR', error: `[adminApi] ${errorMessage(error)}` };
      }
    },
  };
}
