import { markOutcomeText, withoutOutcomeMark } from '../transport/deliveryOutcome';
import { humanizeGenerationError } from './humanize';
import { parseUpstreamError } from './parseUpstreamError';
import { createRuleTableReader } from './ruleTable';

let readDelivered: () => unknown = () => undefined;

/** Where the delivered rules come from; the built-in ones hold until this is called. */
export function readErrorRulesFrom(read: () => unknown): void {
  readDelivered = read;
}

/** The rules in force. */
export const getErrorRuleTable = createRuleTableReader(() => readDelivered());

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
