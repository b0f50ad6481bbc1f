import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import { lowLevelErrorCode, networkFaultOf } from '@/common/networkFaults';
import { platformHost } from '@/platform/platformHost';
import { classifyDeliveryOutcome, markOutcomeUnknown } from '../../transport/deliveryOutcome';
import { isTransportError, statusOf } from '../../transport/errors';
import { withoutOutcomeMark } from '../../transport/failure';
import { isSuccess, sendGatewayRequest, type TransportResponse } from '../../transport/sendRequest';
import { geminiHttpError } from './httpErrors';

const log = createLog('GeminiImage');

const networkHint =
  '网络连接不稳定或被中断（常见于公司/校园防火墙、代理或弱网）。\n\n建议：减少参考图数量或尺寸、关闭 VPN/代理，或更换网络后重试。';

const interruptions =
  /socket hang up|network ?error|failed to fetch|terminated|connection (closed|reset|lost)|连接被?中断/i;

/** Whether the connection broke during the request. Users who are offline or lack a proxy need other advice. */
function isInterrupted(text: string): boolean {
  const fault = networkFaultOf(lowLevelErrorCode(text));
  return fault ? fault.party === 'client-network' && !fault.undelivered : interruptions.test(text);
}

function describeFailure(error: unknown, timeoutMs: number): string {
  if (isTransportError(error) && error.code === 'TimeoutError') {
    return `Gemini image request timed out after ${timeoutMs}ms`;
  }
  const text = withoutOutcomeMark(errorMessage(error));
  return isInterrupted(text) ? networkHint : `Gemini image request failed: ${text}`;
}

/**
 * Posts an image request once. Refusals that say something about the request are answered; an overloaded gateway and a
 * lost connection fail. The address carries the key: no log line and no error names it.
 */
export async function sendGeminiImageRequest(
  url: string,
  body: object,
  timeoutMs: number,
): Promise<TransportResponse> {
  const transport = 'apiProxyPost' in platformHost.http ? 'host-proxy' : 'page';
  log.info('request attempt', { attempt: 1, maxAttempts: 1, timeoutMs, transport });
  try {
    const response = await sendGatewayRequest({
      url,
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(body),
      timeoutMs,
      stage: 'submit',
    });
    const { status, statusText } = response;
    log.info('response object received', { attempt: 1, status, statusText, ok: isSuccess(response) });
    if (![502, 503, 504].includes(status)) return response;
    throw geminiHttpError(response);
  } catch (cause) {
    const message = describeFailure(cause, timeoutMs);
    const error = Object.assign(new Error(message, { cause }), { status: statusOf(cause) });
    const isLost = isTransportError(cause) && classifyDeliveryOutcome(cause) === 'unknown';
    throw isLost ? markOutcomeUnknown(error) : error;
  }
}
