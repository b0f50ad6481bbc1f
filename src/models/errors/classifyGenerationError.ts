/*
 * Sorts a failure into one class for telemetry, with the most specific evidence first. Two kinds
 * of code settle it at once; otherwise the text is translated as for the user, and the category
 * before its "：" decides. Where that category is missing or too broad, the message, the party at
 * fault and finally the status are asked.
 */
import { statusOf } from '../transport/errors';
import { withoutOutcomeMark } from '../transport/failure';
import { errorParty } from '../transport/failureCodes';
import { builtInRules, type ErrorCategory, errorCategories } from './errorRules';
import { getErrorRuleTable } from './errorText';
import { humanizeGenerationError } from './humanize';
import { parseUpstreamError } from './parseUpstreamError';

/** The classes in which telemetry counts failures. */
export type ErrorClass =
  | 'TIMEOUT'
  | 'EMPTY_RESULT'
  | 'NO_CHANNEL'
  | 'RATE_LIMIT'
  | 'UPSTREAM_5XX'
  | 'UNKNOWN'
  | NonNullable<(typeof errorCategories)[ErrorCategory]>;

/**
 * An unknown id yields `(?!)`, which matches nothing, so renaming a rule would silently switch its
 * check off.
 */
const patternOf = (ruleId: string) =>
  new RegExp(builtInRules.find(({ id }) => id === ruleId)?.match ?? '(?!)', 'i');
const noChannel = patternOf('no-channel');
const timedOut = patternOf('upstream-timeout');

function classOfStatus(status: number | undefined): ErrorClass | undefined {
  if (status === 401 || status === 403) return 'AUTH';
  if (status === 429) return 'RATE_LIMIT';
  return status !== undefined && status >= 500 ? 'UPSTREAM_5XX' : undefined;
}

function classify(error: unknown, given: string, code: string | undefined): ErrorClass {
  if (code?.startsWith('WATCHDOG_TIMEOUT')) return 'TIMEOUT';
  if (code === 'EMPTY_RESULT') return code;
  const message = withoutOutcomeMark(given.trim());
  const parsed = parseUpstreamError(message);
  // The status inside the upstream's answer outranks the one on the error, and that outranks the
  // one read from the text.
  const status = parsed.innerStatus ?? statusOf(error) ?? parsed.httpStatus ?? undefined;
  const shown = message && humanizeGenerationError(parsed, getErrorRuleTable());
  const category = Object.keys(errorCategories).find(name => shown.startsWith(`${name}：`));
  if (category === '渠道错误') {
    // Must come before the statuses: a missing channel reported with 504 would otherwise count as
    // TIMEOUT.
    if (noChannel.test(message)) return 'NO_CHANNEL';
    if (status === 408 || status === 504 || timedOut.test(message)) return 'TIMEOUT';
  } else {
    const known = errorCategories[category as ErrorCategory];
    if (known) return known;
    if (errorParty({ code, status }) === 'client-network') return 'NETWORK';
  }
  return classOfStatus(status) ?? 'UNKNOWN';
}

/** Finds a failure's class. Never throws: a failure that can't be judged is counted as unknown. */
export function classifyGenerationError(error: unknown, message = '', code?: string): ErrorClass {
  try {
    return classify(error, message, code);
  } catch {
    return 'UNKNOWN';
  }
}
