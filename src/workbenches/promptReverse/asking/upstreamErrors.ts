import { isRecord } from '@/common/isRecord';
import { maskSecrets } from '@/common/redact';
import { filledText } from '@/common/texts';
import { parseJson } from '@/models/tasks/readFields';
import { PromptReverseError, type ReverseErrorCode } from './reverseError';

/** The service's own message, after its names for the failure. */
function saidIn(body: unknown): unknown {
  if (!isRecord(body)) return undefined;
  const { error } = body;
  if (!isRecord(error)) return error || body.message || body.detail;
  const said = error.message || error.detail || error.code;
  const names = (['code', 'type'] as const).flatMap(name => {
    const value = filledText(error[name]);
    return value ? [`${name}: ${value}`] : [];
  });
  const words = names.length > 0 ? `(${names.join(' ; ')}) ${filledText(said) ?? ''}` : said;
  return words || body.message || body.detail;
}

const maskKeys = (text: string) =>
  text
    .replace(/\b(sk-)[\w-]{8,}/g, '$1***')
    .replace(/(authorization|api[-_ ]?key)\s*[:=]\s*[^,;]*/gi, '$1=***');

const maxLength = 400;

/** The message of an upstream's refusal, short and without secrets. */
export function scrubUpstreamError(body: string): string {
  const said = saidIn(parseJson(body)) || body;
  const text = typeof said === 'string' ? said : JSON.stringify(said);
  return maskSecrets(maskKeys(text.replace(/\s+/g, ' ').trim())).slice(0, maxLength);
}

const outOfCredit =
  /(余额|额度|配额)[^，。；,;]{0,6}(不足|用尽|耗尽|已用完|不够)|欠费|insufficient[_ ](user[_ ])?(quota|balance|credit|funds)|(quota|balance|credit)s?[^.,;]{0,20}(exhausted|exceeded|not enough|insufficient)|exceeded your current quota/i;
const noChannel = /model_not_found|no channel found|无可用渠道|可用渠道失败/i;

function kindOf(status: number, text: string): [ReverseErrorCode, string] {
  if (outOfCredit.test(text)) {
    return ['AI_QUOTA_EXHAUSTED', '账户余额或调用额度不足，本次请求被拒绝。请充值后重试。'];
  }
  if (noChannel.test(text)) {
    return ['AI_MODEL_UNAVAILABLE', `当前账号没有这个反推模型的可用渠道（HTTP ${status}）。`];
  }
  if (status === 400 || status === 422) {
    return [
      'AI_REQUEST_REJECTED',
      `AI 服务拒绝了本次分析请求。当前模型可能不支持该素材输入，或素材大小、内容格式不符合接口要求（HTTP ${status}）。`,
    ];
  }
  if (status === 401) {
    return ['AI_AUTH_FAILED', 'AI 服务认证失败，登录令牌可能已失效，请退出重新登录后重试。'];
  }
  if (status === 403) {
    return ['AI_PERMISSION_DENIED', 'AI 服务拒绝访问，请检查账号或当前模型的使用权限。'];
  }
  if (status === 413) {
    return ['AI_REQUEST_TOO_LARGE', '提交给 AI 的素材或请求内容过大，请缩短视频或压缩素材后重试。'];
  }
  if (status === 429) return ['AI_RATE_LIMITED', 'AI 服务请求过于频繁或并发数超限，请稍后重试。'];
  if (status >= 500) {
    return [
      'AI_SERVICE_UNAVAILABLE',
      `AI 服务暂时异常（HTTP ${status}），这通常不是素材本身的问题，请稍后重试。`,
    ];
  }
  return ['AI_REQUEST_FAILED', `AI 服务请求失败（HTTP ${status}），请稍后重试。`];
}

/** Makes an error from an HTTP status and the service's scrubbed message. */
export function reverseErrorFromStatus(status: number, text: string): PromptReverseError {
  const [code, message] = kindOf(status, text);
  return new PromptReverseError(code, text ? `${message} 服务返回：${text}` : message, status);
}
