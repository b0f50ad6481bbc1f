import { getCurrentConfigs } from '@/platform/features/currentConfigs';
import { markOutcomeText, withoutOutcomeMark } from '../transport/deliveryOutcome';
import { humanizeGenerationError } from './humanize';
import { parseUpstreamError } from './parseUpstreamError';
import { createRuleTableReader } from './ruleTable';

/** The rules in force: the built-in ones, with those that the back end delivers. */
export const getErrorRuleTable = createRuleTableReader(() => getCurrentConfigs()['error.rules']);

/**
 * What the user reads about a raw failure text. The error's own code and status help where its words say little. A
 * submission of unknown outcome keeps its warning.
 */
export function humanizeErrorText(
  raw: string,
  { code, status }: { code?: string; status?: number } = {},
): string {
  const plain = withoutOutcomeMark(raw);
  const parsed = parseUpstreamError(plain);
  // Chinese words of the upstream tell more than the status behind them.
  const speaks = /\p{Script=Han}/u.test(parsed.semanticMessage);
  const text = humanizeGenerationError(
    {
      ...parsed,
      errorCode: parsed.errorCode ?? code ?? null,
      httpStatus: parsed.httpStatus ?? (speaks ? null : (status ?? null)),
    },
    getErrorRuleTable(),
  );
  return plain === raw ? text : markOutcomeText(text);
}
