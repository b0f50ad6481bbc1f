import type { SpeechAnswer } from '@/common/bridge/speechApi';
import { errorMessage } from '@/common/errors';
import { installationAddresses } from '@/common/installation';
import { isRecord } from '@/common/isRecord';
import { createLog } from '@/common/log';
import { platformHost } from '@/platform/platformHost';
import { parseJson } from '../tasks/readFields';
import { markOutcomeUnknown, submitPaid } from '../transport/deliveryOutcome';
import { makeTransportError } from '../transport/errors';
import { mayBeCharged, withoutOutcomeMark } from '../transport/failure';
import type { GatewayReply } from '../transport/gateway';
import type { PaidOrder } from '../transport/paidOrder';

const log = createLog('QwenTTS');

export const dashScopePaths = {
  synthesis: '/api/v1/services/aigc/multimodal-generation/generation',
  voices: '/api/v1/services/audio/tts/customization',
  inference: '/api-ws/v1/inference',
};

export const dashScopeUrl = (service: keyof typeof dashScopePaths) =>
  installationAddresses().dashScopeBase + dashScopePaths[service];

export function requireDesktop(what: string): void {
  if (platformHost.kind === 'web')
    throw new Error(`${what}需要在桌面应用中使用：阿里云百炼不接受浏览器直接调用`);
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
    if (statusCode === undefined) throw makeTransportError('submit', error);
    throw Object.assign(new Error(describeRefusal(error || `HTTP ${statusCode}`, data)), {
      status: statusCode,
    });
  } catch (cause) {
    // The error itself tells whether the request may have arrived.
    const failure = cause instanceof Error ? cause : new Error(errorMessage(cause, '未知错误'));
    failure.message = `语音服务调用失败: ${failure.message}`;
    throw failure;
  }
}

/** For what costs money: see `submitPaid`. */
export async function payDashscope(
  url: string,
  key: string,
  body: object,
  order?: PaidOrder,
): Promise<GatewayReply> {
  // Nothing is sent then, so nobody needs to wonder what was charged.
  requireDesktop('语音合成');
  return submitPaid(order, () => httpClientDashscope(url, key, body));
}

/** The failures that have a text of their own wherever they are looked for. */
const knownFailures = {
  key: { pattern: /API Key|\b40[13]\b/, text: 'API Key 无效或已过期，请检查配置' },
  quota: { pattern: /quota|\b429\b/, text: 'API 额度不足，请充值后重试' },
};

/** For `catch`: logs a failure, and throws it on in the user's words. */
export const failAs =
  (lead: string, ...known: (keyof typeof knownFailures)[]) =>
  (cause: unknown): never => {
    const message = withoutOutcomeMark(errorMessage(cause, '未知错误'));
    log.error(lead, message);
    const own = known.map(name => knownFailures[name]).find(({ pattern }) => pattern.test(message));
    const failure = new Error(own?.text ?? lead + message, { cause });
    throw mayBeCharged(cause) ? markOutcomeUnknown(failure) : failure;
  };

/** A voice's details, or null when DashScope doesn't know it. */
export function voiceDetails(asked: Promise<GatewayReply>): Promise<Record<string, unknown> | null> {
  return asked.then(
    reply => (reply.code === 'VoiceNotFound' ? null : reply.output),
    error => (errorMessage(error).includes('VoiceNotFound') ? null : failAs('查询音色详情失败: ')(error)),
  );
}

export function audioOf({ success, audioUrl, error, outcomeUnknown }: SpeechAnswer): string {
  if (success && audioUrl) return audioUrl;
  const failure = new Error(error || 'WebSocket 语音合成失败');
  throw outcomeUnknown ? markOutcomeUnknown(failure) : failure;
}
