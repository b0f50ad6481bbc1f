import { maskSecrets } from '@/common/redact';
import { firstText } from '../../tasks/readFields';
import { ApiRequestError, invalidKeyMessage, parseMasked } from '../../transport/errors';
import type { TransportResponse } from '../../transport/sendRequest';

const messagePaths = ['error.message', 'message', 'error_msg'];

const failure = (message: string, status: number, reply: unknown, body: string, code?: string) =>
  new ApiRequestError(message, status, code, reply, body || undefined, false);

/** Explanations for gateways that answer without words when no channel serves the request. */
const overloadTexts: Record<number, string> = {
  502: '网关从上游收到无效响应。',
  503: '服务暂时不可用。Gemini 渠道未配置、当前 key 没有可用渠道，或上游网关暂时不可达时，通常会返回这个状态。',
  504: '网关等待上游响应超时。',
};

/** Describes a refused Gemini request. */
export function geminiHttpError({ status, statusText, text }: TransportResponse): ApiRequestError {
  const body = maskSecrets(text.trim());
  const reply = parseMasked(text);
  const message = firstText(reply, messagePaths) ?? (body || overloadTexts[status]);
  const head = [`HTTP ${status}`, statusText.trim()].filter(Boolean).join(': ');
  return failure(message ? `${head} - ${message}` : head, status, reply, body);
}

const speaksOfMoney = /quota|余额|insufficient/i;

function describeHttpError(
  status: number,
  statusText: string,
  body: string,
  message?: string,
  code = '',
): string {
  if (status === 401 || status === 403) {
    if (/insufficient_quota|quota_exceeded/.test(code) || speaksOfMoney.test(message ?? '')) {
      return `账户余额不足：${message ?? '请充值后重试'}`;
    }
    if (message?.trim()) return `HTTP ${status}：${message}`;
    if (status === 401) return invalidKeyMessage;
  }
  if (status === 429) {
    const said = message ?? 'API 请求过于频繁，请稍后再试';
    return `429: ${said}\n\nPlease retry later or switch models.`;
  }
  return `HTTP ${status}: ${statusText} - ${body}`;
}

/** Fails with what a refused image request means for the user. */
export function throwImageHttpError(status: number, statusText: string, bodyText: string): never {
  const body = maskSecrets(bodyText);
  const reply = parseMasked(bodyText);
  const code = firstText(reply, ['error.code', 'code']);
  const message = describeHttpError(status, statusText, body, firstText(reply, messagePaths), code);
  throw failure(message, status, reply, body, code);
}
