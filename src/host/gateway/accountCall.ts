import { friendlyAccountError } from '@/common/accountSite/accountErrors';
import { errorMessage } from '@/common/errors';
import { isRecord } from '@/common/isRecord';
import { createLog } from '@/common/log';
import { redactUrl } from '@/common/redact';
import type { GatewayEnvelope } from '@/common/results';
import type { ExchangeAnswer } from '../http/exchange';
import { clientHeaders, type Gateway, type GatewaySend } from './gateway';

const log = createLog('ApiProxy');

/** The account id with one of the three forms in which an account proves itself. */
export const credentials = {
  cookie: (accountId: string, cookieHeader: string): Record<string, string> => ({
    'New-Api-User': accountId,
    ...(cookieHeader && { Cookie: cookieHeader }),
  }),
  bearer: (accountId: string, systemToken: string): Record<string, string> => ({
    'New-Api-User': accountId,
    Authorization: `Bearer ${systemToken}`,
  }),
  bare: (accountId: string, systemToken: string): Record<string, string> => ({
    'New-Api-User': accountId,
    Authorization: systemToken,
  }),
};

export interface AccountCall extends Pick<GatewaySend, 'timeoutMs' | 'idleTimeout'> {
  method: string;
  path: string;
  headers?: Record<string, string>;
  body?: unknown;
  /** The answer's `message` when a failure has no text of its own. */
  fallback?: string;
  /** Hands a body that is no JSON back as `rawResponse`. */
  keepRaw?: boolean;
}

/** Tells a failure on the way from the site's own refusal: what was asked for may have been done. */
const noAnswer = { success: false, __status: 0 };

function readEnvelope<Data>({ body, statusCode }: ExchangeAnswer, keepRaw = false): GatewayEnvelope<Data> {
  const text = body.toString('utf8');
  try {
    const answer: unknown = JSON.parse(text);
    if (isRecord(answer)) return answer as unknown as GatewayEnvelope<Data>;
  } catch {
    // Answered below, like JSON that is no record.
  }
  // A proxy's page says less than the status above it.
  const message =
    statusCode >= 400 ? friendlyAccountError(`HTTP ${statusCode}`) : '账号服务的回答无法读取，请稍后重试';
  return { ...noAnswer, message, ...(keepRaw && { rawResponse: text }) };
}

/**
 * One call to a fixed path of the account site: its JSON answer, whatever the status; every failure is an answer too.
 * `read` makes more of the answer than its envelope.
 */
export async function envelopeCall<Data>(
  gateway: Gateway,
  { method, path, headers, body, fallback = '网络请求失败', keepRaw, ...limits }: AccountCall,
  read: (answer: ExchangeAnswer, envelope: GatewayEnvelope<Data>) => GatewayEnvelope<Data> = (_, envelope) =>
    envelope,
): Promise<GatewayEnvelope<Data>> {
  try {
    const answer = await gateway.send(path, {
      method,
      headers: { 'Content-Type': 'application/json', Accept: 'application/json', ...headers },
      body: body === undefined ? undefined : JSON.stringify(body),
      ...limits,
    });
    return read(answer, readEnvelope<Data>(answer, keepRaw));
  } catch (error) {
    log.warn(`${method} ${redactUrl(path)} 请求错误:`, error);
    return { ...noAnswer, message: friendlyAccountError(errorMessage(error, fallback)) };
  }
}

/** An `envelopeCall` that tells the site which client calls. */
export const accountCall: typeof envelopeCall = (gateway, call, read) =>
  envelopeCall(gateway, { ...call, headers: { ...clientHeaders(), ...call.headers } }, read);
