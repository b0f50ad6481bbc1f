import { type ExchangeAnswer, jsonOf } from '../http/exchange';

interface Refusal {
  Code?: string;
  Message?: string;
  RequestId?: string;
}

/** Says why an upload was refused, or who answered in the storage's place: mostly a mistyped endpoint. */
export function tosRefusal(host: string, answer: ExchangeAnswer, overseasDomain: string): string | undefined {
  const { statusCode } = answer;
  if (statusCode >= 200 && statusCode < 300) return undefined;
  const { Code, Message, RequestId } = (jsonOf(answer) ?? {}) as Refusal;
  if (Code && RequestId) return `${Code}: ${Message}（TOS requestId ${RequestId}）`;
  const excerpt = answer.body.toString('utf8').replace(/\s+/g, ' ').slice(0, 120);
  return `HTTP ${statusCode} 来自 ${host}（响应无 x-tos-request-id，可能不是 TOS 域名；请核对 Endpoint 是否为 tos-<region>.${overseasDomain}）${excerpt && `：${excerpt}`}`;
}
