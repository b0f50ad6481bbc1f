import { errorCode, errorMessage } from '@/common/errors';
import { installationAddresses } from '@/common/installation';
import { networkFaultOf } from '@/common/networkFaults';
import { builtInRules, speaksFor } from '../errors/errorRules';
import { parseUpstreamError } from '../errors/parseUpstreamError';

/** The cause of a failure. The words for each cause stand in `errors/failureWords`. */
export type FailureCause =
  | 'offline'
  | 'login'
  /** A key that the user has from another service. */
  | 'ownKey'
  /** The user's account with another service lacks the model. */
  | 'notOpen'
  | 'money'
  | 'tooFast'
  | 'tooLarge'
  /** The upstream doesn't make what was wished for. */
  | 'refused'
  | 'expired'
  | 'service'
  | 'unknown';

/** Whose bill a request is on: the studio's account, or the user's own with another service. */
export type Payer = 'account' | 'aliyun' | 'ark';

/** The facts of a failure, which hold whatever words callers put around the error. */
export interface Failure {
  cause: FailureCause;
  /** The upstream may have accepted the failed request. `submitPaid` sets this for requests that cost money. */
  mayBeCharged: boolean;
  payer: Payer;
  /** The steps that were under way, outermost first. */
  step?: string;
  /** The upstream's own words. */
  said?: string;
}

export function payerOf(url: string): Payer {
  const { dashScopeBase, arkBase, arkOverseasBase } = installationAddresses();
  if (url.startsWith(dashScopeBase)) return 'aliyun';
  // Users also name an endpoint of their own.
  const isArk = [arkBase, arkOverseasBase].some(base => url.startsWith(base)) || url.includes('/api/v3/');
  return isArk ? 'ark' : 'account';
}

const causeOfStatus: Readonly<Record<number, FailureCause>> = {
  401: 'login',
  402: 'money',
  410: 'expired',
  413: 'tooLarge',
  429: 'tooFast',
};

/** The upstream's code and words tell more than its status: many refuse everything with the same one. */
function causeOf(status: number | undefined, code: string | undefined, said: string): FailureCause {
  const rule = builtInRules.find(
    rule =>
      rule.cause &&
      new RegExp(rule.match, 'i').test(rule.on === 'code' ? (code ?? '') : said) &&
      speaksFor(rule, status, said),
  );
  if (rule?.cause) return rule.cause;
  if (status === undefined) {
    const fault = networkFaultOf(code);
    if (!fault) return code === 'FETCH_FAILED' ? 'offline' : 'unknown';
    return fault.party === 'client-network' ? 'offline' : 'service';
  }
  return causeOfStatus[status] ?? (status >= 500 || status === 408 ? 'service' : 'unknown');
}

/** Judges an answer, or that none came, by its status, its code and its words. */
export function judgeFailure({
  status,
  code,
  said = '',
  payer = 'account',
}: {
  status?: number;
  code?: string;
  said?: string;
  payer?: Payer;
}): Failure {
  // A reply may hold a whole picture.
  const cause = causeOf(status, code, said.slice(0, 2000));
  const isOwnKey = payer !== 'account' && (cause === 'login' || (cause === 'unknown' && status === 403));
  return {
    cause: isOwnKey ? 'ownKey' : cause,
    mayBeCharged: false,
    payer,
    ...(said && { said }),
  };
}

const bills: Record<Payer, string> = { account: '消费记录', aliyun: '阿里云账单', ark: '方舟账单' };
const outcomeMarks = new RegExp(`提交结果未知，请核对(${Object.values(bills).join('|')})后再重试：`, 'g');
const unknownFate = '不确定是否已扣费';

/**
 * Marks the message of a submission that the upstream may have accepted: stored texts know it by that alone, and may
 * hold the mark behind words of ours.
 */
export const markOutcomeText = (text: string, payer: Payer = 'account') =>
  text.search(outcomeMarks) < 0 ? `提交结果未知，请核对${bills[payer]}后再重试：${text}` : text;

export const withoutOutcomeMark = (text: string) => text.replace(outcomeMarks, '');

/** The words of ours before the mark, and the failure behind it; all of the text is the step without a mark. */
export function splitAtOutcomeMark(text: string): { step: string; rest?: string } {
  const [step = '', ...rest] = text.split(new RegExp(outcomeMarks.source.replace('(', '(?:')));
  return rest.length > 0 ? { step, rest: rest.join('') } : { step: '' };
}

/** The user's text about a request that may or may not have been charged. */
export const describeUnknownOutcome = (whatHappened: string, payer: Payer = 'account') =>
  `${whatHappened}，${unknownFate}。请先查看${bills[payer]}，再重试。`;

const payerIn = (text: string): Payer =>
  /阿里云/.test(text) ? 'aliyun' : /方舟/.test(text) ? 'ark' : 'account';

interface Known {
  failure?: Failure;
  cause?: unknown;
}

const knownOf = (error: unknown): Known => (typeof error === 'object' && error !== null ? error : {});

/**
 * Whether what failed may have been accepted and charged all the same, so that another try could cost twice. Takes
 * whatever was thrown, with any words around it, and stored texts of failures.
 */
export function mayBeCharged(error: unknown): boolean {
  const text = errorMessage(error);
  if (text.search(outcomeMarks) >= 0 || text.includes(unknownFate)) return true;
  const { failure, cause } = knownOf(error);
  return failure?.mayBeCharged || (cause !== undefined && mayBeCharged(cause));
}

/** The facts of a failure, from a thrown value or a stored text. */
export function failureOf(error: unknown): Failure {
  for (let at = knownOf(error); ; at = knownOf(at.cause)) {
    if (at.failure) return { ...at.failure, mayBeCharged: mayBeCharged(error) };
    if (at.cause === undefined) break;
  }
  const { status } = knownOf(error) as { status?: unknown };
  const text = errorMessage(error);
  const judged = judgeFailure({
    status: typeof status === 'number' ? status : undefined,
    code: errorCode(error) ?? parseUpstreamError(text).errorCode ?? undefined,
    said: withoutOutcomeMark(text),
    payer: payerIn(text),
  });
  return { ...judged, mayBeCharged: mayBeCharged(error) };
}
