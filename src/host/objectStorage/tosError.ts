import type { TosConfig } from '@/common/bridge/objectStorageApi';
import { errorMessage } from '@/common/errors';

/** What the storage's client throws: the service's own refusal, somebody else's HTTP answer, or a failed connection. */
interface TosFailure {
  code?: string;
  requestId?: string;
  statusCode?: number;
  response?: { status?: number; data?: unknown };
  config?: { url?: string; baseURL?: string };
}

function hostOf({ config = {} }: TosFailure): string | undefined {
  for (const address of [config.url, config.baseURL]) {
    if (address && URL.canParse(address)) return new URL(address).host;
  }
  return undefined;
}

function excerptOf(data: unknown): string {
  const text = typeof data === 'string' ? data.replace(/\s+/g, ' ') : data ? JSON.stringify(data) : '';
  return text.slice(0, 120);
}

/** Says what a failed upload was refused for, or who answered in the storage's place: mostly a mistyped endpoint. */
export function formatTosError(error: unknown, config: TosConfig, overseasDomain: string): string {
  const failure = (error ?? {}) as TosFailure;
  const { code, requestId, response } = failure;
  const message = errorMessage(error, 'TOS upload failed');
  if (code && requestId) return `${code}: ${message}（TOS requestId ${requestId}）`;
  if (!response) return message;

  const status = response.status ?? failure.statusCode ?? '?';
  const host = hostOf(failure) ?? `${config.bucket}.${config.endpoint ?? config.region}`;
  const excerpt = excerptOf(response.data);
  return `HTTP ${status} 来自 ${host}（响应无 x-tos-request-id，可能不是 TOS 域名；请核对 Endpoint 是否为 tos-<region>.${overseasDomain}）${excerpt && `：${excerpt}`}`;
}
