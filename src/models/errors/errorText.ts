import { errorMessage } from '@/common/errors';
import { lowLevelErrorCode } from '@/common/networkFaults';
import { inPlainWords } from '@/common/plainWords';
import { maskSecrets } from '@/common/redact';
import { getCurrentConfigs } from '@/platform/features/currentConfigs';
import { describeUnknownOutcome, failureOf, mayBeCharged, withoutOutcomeMark } from '../transport/failure';
import { findErrorSolution, humanizeGenerationError } from './humanize';
import { maskChannelText } from './maskChannel';
import { parseUpstreamError } from './parseUpstreamError';
import { createRuleTableReader } from './ruleTable';

/** The rules in force: the built-in ones, with those that the back end delivers. */
export const getErrorRuleTable = createRuleTableReader(() => getCurrentConfigs()['error.rules']);

const lostConnection = /网络|连接(已)?(中断|断开)/;
/** The step stands behind the sentence, where it is known. */
const stepOfNetworkFailure = /^网络错误：(?:(?:提交任务|上传素材|查询任务|请求)失败：)?/;

/**
 * What the user reads about a raw failure text. The error's own code and status help where its words say little. Of a
 * submission of unknown outcome only that counts: its details stand in the report.
 */
export function humanizeErrorText(
  raw: string,
  { code, status }: { code?: string; status?: number } = {},
): string {
  if (mayBeCharged(raw)) {
    const bare = withoutOutcomeMark(raw);
    if (bare === raw) return raw;
    const isCut = lostConnection.test(bare) || lowLevelErrorCode(bare);
    return describeUnknownOutcome(isCut ? '网络中断' : '没有收到结果', failureOf(raw).payer);
  }
  const parsed = parseUpstreamError(inPlainWords(raw));
  // Chinese words of the upstream tell more than the status behind them.
  const speaks = /\p{Script=Han}/u.test(parsed.semanticMessage);
  return humanizeGenerationError(
    {
      ...parsed,
      errorCode: parsed.errorCode ?? code ?? null,
      httpStatus: parsed.httpStatus ?? (speaks ? null : (status ?? null)),
    },
    getErrorRuleTable(),
  ).replace(stepOfNetworkFailure, '');
}

/** The advice for a failure, where there is one. */
export const errorSolutionOf = (raw: string): string | undefined =>
  findErrorSolution(parseUpstreamError(raw), getErrorRuleTable());

/** A raw failure without keys, and without the channels that a request went through. */
export const maskedError = (error: unknown): string =>
  maskChannelText(maskSecrets(errorMessage(error)), getErrorRuleTable().vendors).text;
