import type { SpeechAnswer } from '@/common/bridge/speechApi';
import { errorMessage } from '@/common/errors';
import { installationAddresses } from '@/common/installation';
import { isRecord } from '@/common/isRecord';
import { createLog } from '@/common/log';
import { platformHost } from '@/platform/platformHost';
import { ofOwnAccount } from '../errors/errorText';
import { firstText, parseJson } from '../tasks/readFields';
import { markOutcomeUnknown, submitPaid } from '../transport/deliveryOutcome';
import { ApiRequestError, makeTransportError } from '../transport/errors';
import { failureOf, judgeFailure } from '../transport/failure';
import type { GatewayReply } from '../transport/gateway';
import type { PaidOrder } from '../transport/paidOrder';
import { wrapError } from '../transport/wrapError';

const log = createLog('QwenTTS');

const dashScopePaths = {
  synthesis: '/api/v1/services/aigc/multimodal-generation/generation',
  voices: '/api/v1/services/audio/tts/customization',
  inference: '/api-ws/v1/inference',
};

export const dashScopeUrl = (service: keyof typeof dashScopePaths) =>
  installationAddresses().dashScopeBase + dashScopePaths[service];

export function requireDesktop(what: string): void {
  if (platformHost.kind === 'web') throw new Error(`${what}需要使用桌面版：阿里云百炼不接受浏览器直接调用`);
}

/** DashScope's own word for a refusal, with the status by which callers tell a bad key. */
function describeRefusal(failure: string, text = ''): string {
  const reply = parseJson(text);
  if (!isRecord(reply) || !(reply.message || reply.code)) return [failure, text].filter(Boolean).join(' | ');
  return `${reply.code ?? 'Error'}: ${reply.message ?? reply.detail ?? text}（${failure.split(':')[0]}）`;
}

export async function httpClientDashscope(url: string, key: string, body: object): Promise<GatewayReply> {
  requireDesktop('语音合成');
  const headers = { Authorization: `Bearer ${key}`, 'Content-Type': 'application/json' };
  try {
    const { success, data, error, statusCode } = await platformHost.http.apiProxyPost(
      url,
      headers,
      JSON.stringify(body),
    );
    if (success && data) return JSON.parse(data);
    log.error('代理错误详情:', { statusCode, error });
    if (statusCode === undefined) throw makeTransportError('submit', error, undefined, url);
    const reply = parseJson(data ?? '');
    const message = describeRefusal(error || `HTTP ${statusCode}`, data);
    const code = firstText(reply, ['code']);
    throw new ApiRequestError(message, statusCode, code, reply, data, false, { url });
  } catch (cause) {
    // The error itself tells whether the request may have arrived.
    const failure = cause instanceof Error ? cause : new Error('未知错误', { cause });
    failure.message = `语音服务调用失败：${failure.message}`;
    throw failure;
  }
}

/** Sends a request that costs money: see `submitPaid`. */
export async function payDashscope(
  url: string,
  key: string,
  body: object,
  order: PaidOrder,
): Promise<GatewayReply> {
  // This check comes before the payment: a call that was never sent must not count as possibly charged.
  requireDesktop('语音合成');
  return submitPaid(order, () => httpClientDashscope(url, key, body));
}

/** Makes a handler for `catch`, which logs a failure and throws it on in the user's words. */
export const failAs =
  (lead: string) =>
  (cause: unknown): never => {
    const message = errorMessage(cause, '未知错误');
    log.error(lead, message);
    const own = ofOwnAccount(failureOf(cause));
    throw wrapError(cause, own ? `${own}（${message}）` : lead + message);
  };

/** A voice's details, or null when DashScope doesn't know it. */
export function voiceDetails(asked: Promise<GatewayReply>): Promise<Record<string, unknown> | null> {
  return asked.then(
    reply => (reply.code === 'VoiceNotFound' ? null : reply.output),
    error => (errorMessage(error).includes('VoiceNotFound') ? null : failAs('查询音色详情失败: ')(error)),
  );
}

export function audioOf({ success, audioUrl, error, code, outcomeUnknown }: SpeechAnswer): string {
  if (success && audioUrl) return audioUrl;
  const message = error || 'WebSocket 语音合成失败';
  // A socket that is refused says so in words only.
  const status = Number(/server response: (\d{3})/.exec(message)?.[1]) || undefined;
  const failure = { ...judgeFailure({ status, code, said: message, payer: 'aliyun' }) };
  const refused = Object.assign(new Error(message), { failure });
  throw outcomeUnknown ? markOutcomeUnknown(refused) : refused;
}
