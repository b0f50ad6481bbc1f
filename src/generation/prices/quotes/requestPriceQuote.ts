/*
 * Asks the gateway for the price of a described request and sorts the outcome into an answer that
 * may be kept or one that may not. A successful response is final even without a readable price,
 * while a refusal is judged by its status. Timeouts and other failures end as an answer that isn't
 * cacheable, so callers handle one shape and can ask again later.
 */
import { z } from 'zod';
import { getParloApiKey, getParloEndpoint } from '@/account/apiConfig';
import { createLog } from '@/common/log';
import { makerBase } from '@/models/contract/endpoints';
import type { QuoteRequest } from '@/models/contract/videoAdapter';
import { parseJson } from '@/models/tasks/readFields';
import { gatewayFetch } from '@/models/transport/gatewayFetch';
import type { Quote } from './records';

const log = createLog('报价');

const timeoutMs = 10_000;

/** Refusals that say nothing about the request itself. */
const transientStatuses = [401, 402, 403, 408, 425, 429];

export interface QuoteAnswer {
  result?: Quote;
  /** Asking again would bring the same answer. */
  cacheable: boolean;
}

const quoteSchema = z.object({
  success: z.literal(true),
  data: z.object({ amount: z.number(), exact: z.boolean() }),
});

const reasonSchema = z.object({ code: z.coerce.string().optional(), message: z.string().optional() });
/**
 * The code and message may stand at the top or inside `error`. An `error` of another shape counts
 * as absent, so it doesn't spoil the fields beside it.
 */
const refusalSchema = reasonSchema.extend({ error: reasonSchema.optional().catch(undefined) });

const reported = new Set<string>();

/** A panel asks at every change of a setting, so each kind of refusal is told once. */
function reportRefusal({ path, body }: QuoteRequest, status: number, text: string): void {
  const refusal = refusalSchema.safeParse(parseJson(text)).data;
  const code = refusal?.code ?? refusal?.error?.code ?? '-';
  const message = refusal?.message ?? refusal?.error?.message ?? text;
  // The message is not part of the kind, so refusals that differ only in their wording are logged
  // once.
  const kind = `status=${status} code=${code} path=${path} model=${body.model ?? '-'}`;
  if (!reported.has(kind)) log.warn(`网关未报价 ${kind} message=${message.slice(0, 200)}`);
  reported.add(kind);
}

/** Asks the maker's gateway what a request would cost. Never throws. */
export async function requestPriceQuote(request: QuoteRequest, signal?: AbortSignal): Promise<QuoteAnswer> {
  const key = getParloApiKey();
  // The request's headers travel as real headers of this call; path, method and body become the
  // JSON that describes what to price.
  const { headers, ...described } = request;
  if (!key) return { cacheable: false };
  try {
    // The content type and authorization are spread last, so they win over headers of the same
    // name in the request.
    const response = await gatewayFetch(`${makerBase(getParloEndpoint())}/v1/quote`, {
      method: 'POST',
      headers: { ...headers, 'Content-Type': 'application/json', Authorization: `Bearer ${key}` },
      body: JSON.stringify(described),
      signal: AbortSignal.any([AbortSignal.timeout(timeoutMs), ...(signal ? [signal] : [])]),
    });
    const text = await response.text();
    if (response.ok) return { result: quoteSchema.safeParse(parseJson(text)).data?.data, cacheable: true };
    const { status } = response;
    reportRefusal(request, status, text);
    // A 400 or 404 is kept as final; a 429 or a 500 is not, so the next lookup asks anew.
    return { cacheable: status >= 400 && status < 500 && !transientStatuses.includes(status) };
  } catch (error) {
    log.info('请求失败', error);
    return { cacheable: false };
  }
}
