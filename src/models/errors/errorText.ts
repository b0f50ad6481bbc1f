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

/** What the user reads about a raw failure text. A submission of unknown outcome keeps its warning. */
export function humanizeErrorText(raw: string): string {
  const plain = withoutOutcomeMark(raw);
  const text = humanizeGenerationError(parseUpstreamError(plain), getErrorRuleTable());
  return plain === raw ? text : markOutcomeText(text);
}
