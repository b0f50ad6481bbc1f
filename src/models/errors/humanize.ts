import { isErrorCategory, speaksFor } from './errorRules';
import { maskChannelText } from './maskChannel';
import type { ParsedUpstreamError } from './parseUpstreamError';
import type { CompiledRule, MergedRuleTable } from './ruleTable';

/** A careless expression must not freeze the page. */
const longestRead = 2000;

const stackLocation = / at (?:[\w$.]+ \()?\S+:\d+:\d+\)?/i;

/** The best readable Chinese sentence of several pieces; nothing when none is worth showing. */
export function pickReadableSegment(segments: readonly string[]): string | undefined {
  let best: { text: string; count: number } | undefined;
  for (const text of segments) {
    const count = text.match(/\p{Script=Han}/gu)?.length ?? 0;
    if (count < 4 || count / text.length < 0.4) continue;
    if (!best || count >= best.count) best = { text, count };
  }
  const sentence = best && /\p{Script=Han}(?:.*\p{Script=Han})?[。！？；!?]*/su.exec(best.text)?.[0].trim();
  return sentence && sentence.length <= 200 ? sentence : undefined;
}

interface ScrubbedText {
  text: string;
  segments: string[];
  hadBraces: boolean;
  masked: boolean;
}

/** The message without what only a machine needs: statuses, ids, places in code, braces, names of vendors. */
function scrub(message: string, vendors: readonly string[]): ScrubbedText {
  // On a long text the expressions below would freeze the page.
  const plain = message
    .slice(0, longestRead)
    .replace(/\\[nrt]/g, ' ')
    .replace(/\\(["'/\\])/g, '$1')
    .replace(/\s+/g, ' ');
  const bare = plain
    .replace(/^\s*HTTP\s+\d+:/i, '')
    .replace(/^\s*生成失败[:：]\s*/, '')
    .replace(/[(（]?\s*(?:request|track|trace|task|任务)[_\- ]?id\s*[:：]\s*[\w-]+\s*[)）]?/gi, ' ')
    .replace(/status code:\s*\d*/gi, '')
    .replace(new RegExp(stackLocation, 'gi'), '')
    .replace(/[{}]/g, ' ')
    .replace(/\s+/g, ' ')
    .replace(/[\s,.:，。：-]+$/, '')
    .trim();
  const { text, masked } = maskChannelText(bare, vendors);
  const segments = text
    .split(/["|]| — |; |渠道地址:?/)
    .map(segment => segment.trim())
    .filter(Boolean);
  return { text, segments, hadBraces: /[{}]/.test(plain), masked };
}

/** The rule that speaks for a failure: specific ones before generic ones. */
function findRule(parsed: ParsedUpstreamError, { rules }: MergedRuleTable): CompiledRule | undefined {
  const { semanticMessage, errorCode, innerStatus, httpStatus } = parsed;
  const text = semanticMessage.slice(0, longestRead);
  const clientError = isClientError(innerStatus);
  const find = (on: 'code' | 'text', generic: boolean) => {
    const subject = on === 'code' ? errorCode : text;
    if (subject === null) return undefined;
    return rules.find(
      rule =>
        (rule.on ?? 'text') === on &&
        (rule.generic ?? false) === generic &&
        !(on === 'text' && clientError && rule.skipWhenClientError) &&
        rule.pattern.test(subject) &&
        speaksFor(rule, innerStatus ?? httpStatus, text),
    );
  };
  return find('code', false) ?? find('text', false) ?? find('text', true) ?? find('code', true);
}

const isClientError = (status: number | null) => status !== null && status >= 400 && status < 500;

/** The rule that speaks for a reply of which only the status says something, and the text without that rule. */
function statusAnswer(status: number): readonly [ruleId: string, text: string] | undefined {
  if (status === 504) return ['upstream-timeout', '渠道错误：请求超时，请稍后重试'];
  if (status >= 500) return ['upstream-crash', '渠道错误：服务繁忙，请稍后重试'];
  return statusAnswers[status];
}

const badLogin = [
  'invalid-api-key',
  '渠道错误：登录令牌无效或已过期，请退出重新登录；若仍失败请联系客服',
] as const;
const statusAnswers: Readonly<Record<number, readonly [ruleId: string, text: string]>> = {
  401: badLogin,
  402: ['insufficient-quota', '账户额度：余额不足，请充值后重试'],
  403: ['no-permission', '渠道错误：请求被拒绝，可能没有权限使用这个模型。请更换模型，或检查网络代理后重试'],
  404: ['no-channel', '渠道错误：这个模型暂时不可用，请更换模型或稍后重试'],
  413: ['too-large', '素材错误：素材或内容太大，请压缩或减少后重试'],
  429: ['rate-limited-429', '渠道错误：系统繁忙，请稍后再试或更换其他能力！'],
};

const unknownRefusal = '服务没有完成这次请求，请调整内容、素材或参数后重试';

const isClean = ({ text, hadBraces }: ScrubbedText) =>
  text !== '' && !hadBraces && text.length <= 140 && !/request ?id/i.test(text) && !stackLocation.test(text);

/** The text that a user reads about an upstream's failure. */
export function humanizeGenerationError(parsed: ParsedUpstreamError, table: MergedRuleTable): string {
  const scrubbed = scrub(parsed.semanticMessage, table.vendors);
  const sentence = () => pickReadableSegment(scrubbed.segments);
  const say = ({ category, message }: CompiledRule) =>
    maskChannelText(`${category}：${message}`, table.vendors).text;

  const rule = findRule(parsed, table);
  if (rule) {
    const own = rule.generic ? sentence() : undefined;
    if (!own) return say(rule);
    // A text that was translated before begins with its category already.
    return isErrorCategory(own.split('：', 1)[0]) ? own : `${rule.category}：${own}`;
  }
  const status = parsed.innerStatus ?? parsed.httpStatus;
  const answer = status !== null && !isClientError(parsed.innerStatus) ? statusAnswer(status) : undefined;
  if (answer) {
    const [ruleId, text] = answer;
    const builtIn = table.rules.find(({ id }) => id === ruleId);
    return builtIn ? say(builtIn) : text;
  }
  const words = isClean(scrubbed) ? scrubbed.text : undefined;
  return (
    (scrubbed.segments.length > 1 ? sentence() : undefined) ??
    (words && !/\p{Script=Han}/u.test(words) ? `${unknownRefusal}（${words}）` : words) ??
    sentence() ??
    (scrubbed.masked ? '渠道错误：请稍后重试或更换其他能力' : '生成失败，请稍后重试；若仍失败请联系客服')
  );
}

/** The reason of a failure, in a few words and without advice; nothing when no rule knows the failure. */
export const reasonOf = (parsed: ParsedUpstreamError, table: MergedRuleTable): string | undefined =>
  findRule(parsed, table)?.message.split(/[，。]/, 1)[0];

/** The advice of the rule that speaks for a failure. */
export function findErrorSolution(parsed: ParsedUpstreamError, table: MergedRuleTable): string | undefined {
  return findRule(parsed, table)?.solution;
}
