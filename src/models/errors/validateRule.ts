import { attempt } from '@/common/attempt';
import { createLog } from '@/common/log';
import { trimmedText } from '@/common/texts';
import { type ErrorRule, isErrorCategory } from './errorRules';

const log = createLog('error.rules');

/** New words for a built-in rule, which keeps its match and category. */
export interface RulePatch {
  id: string;
  message?: string;
  solution?: string;
  sample?: string;
}

export type DeliveredRule = ErrorRule | RulePatch | { id: string; disabled: true };

const allowedFlags = /^(?!.*(.).*\1)[imsu]*$/;

/** The unit of an expression that begins at a place: an escape, a class, a group or one character. */
function endOfAtom(source: string, start: number): number {
  if (source[start] === '\\') return start + 2;
  if (source[start] === '[') {
    let place = start + 1;
    while (place < source.length && source[place] !== ']') place += source[place] === '\\' ? 2 : 1;
    return place + 1;
  }
  if (source[start] !== '(') return start + 1;
  let place = start + 1;
  while (place < source.length && source[place] !== ')') place = endOfAtom(source, place);
  return place + 1;
}

const quantifier = /^(?:[*+?]|\{\d+(?:,\d*)?\})/;
const isQuantified = (source: string, end: number) => quantifier.test(source.slice(end, end + 12));
const groupPrefix = /^\((?:\?(?:[:=!]|<[=!]|<\w+>))?/;
const groupBody = (source: string, start: number, end: number) =>
  source.slice(start, end - 1).replace(groupPrefix, '');

/**
 * Repeated groups whose body repeats too, or offers one alternative twice: on such expressions a hostile text keeps the
 * page busy for minutes.
 */
export function looksCatastrophic(source: string): boolean {
  for (let start = 0; start < source.length; ) {
    const end = endOfAtom(source, start);
    if (source[start] === '(') {
      const body = groupBody(source, start, end);
      if (isQuantified(source, end) && isAmbiguous(body)) return true;
      if (looksCatastrophic(body)) return true;
    }
    start = end;
  }
  return false;
}

/** Looks for ambiguity at any depth: one more pair of brackets changes nothing. */
function isAmbiguous(body: string): boolean {
  if (hasTwinAlternatives(body)) return true;
  for (let start = 0; start < body.length; ) {
    const end = endOfAtom(body, start);
    if (isQuantified(body, end)) return true;
    if (body[start] === '(' && isAmbiguous(groupBody(body, start, end))) return true;
    start = end;
  }
  return false;
}

function hasTwinAlternatives(body: string): boolean {
  const alternatives: string[] = [''];
  for (let start = 0; start < body.length; ) {
    const end = endOfAtom(body, start);
    if (body[start] === '|') alternatives.push('');
    else alternatives.push((alternatives.pop() ?? '') + body.slice(start, end));
    start = end;
  }
  return new Set(alternatives).size < alternatives.length;
}

/** Checks a delivered rule. For one that can't be used, answers nothing and logs a warning. */
export function validateErrorRule(raw: unknown, builtInIds: ReadonlySet<string>): DeliveredRule | undefined {
  if (typeof raw !== 'object' || raw === null || Array.isArray(raw)) return undefined;
  const given = raw as Record<string, unknown>;
  const refuse = (reason: string) => void log.warn(reason);

  const id = trimmedText(given.id);
  if (!id) return refuse('条目缺 id，丢弃');
  if (given.disabled === true) return { id, disabled: true };

  function within(field: 'solution' | 'sample', limit: number): string {
    const text = trimmedText(given[field]);
    if (text.length > limit) log.warn(`${id}: ${field} 超过 ${limit} 字，截断`);
    return text.slice(0, limit);
  }
  const solution = within('solution', 2000);
  const sample = within('sample', 500);
  const message = trimmedText(given.message);
  const advice = { ...(solution && { solution }), ...(sample && { sample }) };

  const match = typeof given.match === 'string' ? given.match : '';
  if (!match) {
    if (!builtInIds.has(id)) return refuse(`${id}: match 为空，丢弃`);
    if (message || solution || sample) return { id, ...(message && { message }), ...advice };
    return refuse(`${id}: 内置 id 部分补丁既无 message 也无 solution/sample，丢弃`);
  }
  if (match.length > 200) return refuse(`${id}: match 超过 200 字符，丢弃`);
  const flags = given.flags ?? undefined;
  if (flags !== undefined && (typeof flags !== 'string' || !allowedFlags.test(flags))) {
    return refuse(`${id}: flags ${JSON.stringify(flags)} 不允许，丢弃`);
  }
  if (!attempt(() => new RegExp(match, flags ?? 'i'))) return refuse(`${id}: 正则不可编译，丢弃`);
  if (looksCatastrophic(match)) {
    return refuse(`${id}: match 形似灾难性回溯正则（嵌套量词或重复交替分支），丢弃：${match}`);
  }
  const { category, on, generic, skipWhenClientError, disabled } = given;
  if (!isErrorCategory(category)) return refuse(`${id}: 类别 ${JSON.stringify(category)} 非法，丢弃`);
  if (!message) return refuse(`${id}: message 为空，丢弃`);
  return {
    id,
    match,
    category,
    message,
    ...((on === 'code' || on === 'text') && { on }),
    ...(flags !== undefined && { flags }),
    ...(typeof generic === 'boolean' && { generic }),
    ...(typeof skipWhenClientError === 'boolean' && { skipWhenClientError }),
    ...(typeof disabled === 'boolean' && { disabled }),
    ...advice,
  };
}
