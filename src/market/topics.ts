/** Topics are words that authors write into a text as "#name". Offsets count UTF-16 units, as a caret's do. */

export interface TopicLimits {
  maxNameLen: number;
  maxTopics: number;
}

export interface TopicToken {
  /** Where the "#" stands. */
  start: number;
  end: number;
  /** As written, cut at the longest length allowed. */
  name: string;
  /** The text has named as many topics as it may before this one. */
  overLimit: boolean;
}

// Tested unit by unit, so that half a surrogate pair is no letter.
const isNameUnit = (unit: string | undefined) => unit !== undefined && /^[\p{L}\p{N}_]$/u.test(unit);

/** Two names with the same key are one topic. */
export const normalizeTopicName = (name: string): string => name.trim().normalize('NFKC').toLowerCase();

export function parseTopicTokens(text: string, { maxNameLen, maxTopics }: TopicLimits) {
  const tokens: TopicToken[] = [];
  const names = new Map<string, { name: string; index: number }>();
  for (let start = text.indexOf('#'); start >= 0; start = text.indexOf('#', start + 1)) {
    if (isNameUnit(text[start - 1])) continue;
    let end = start + 1;
    while (end - start <= maxNameLen && isNameUnit(text[end])) end++;
    const name = text.slice(start + 1, end);
    if (!name) continue;
    const key = normalizeTopicName(name);
    const topic = names.get(key) ?? { name, index: names.size };
    names.set(key, topic);
    tokens.push({ start, end, name, overLimit: topic.index >= maxTopics });
  }
  return { tokens, names: [...names.values()].map(({ name }) => name) };
}

/** The topic that the caret touches, or a "#" whose name is still to come. */
export function topicAtCaret(text: string, caret: number, limits: TopicLimits): TopicToken | undefined {
  if (!Number.isInteger(caret) || caret < 1 || caret > text.length) return undefined;
  const touched = parseTopicTokens(text, limits).tokens.find(
    ({ start, end }) => start < caret && caret <= end,
  );
  if (touched) return touched;
  const isBare = text[caret - 1] === '#' && !isNameUnit(text[caret - 2]);
  return isBare ? { start: caret - 1, end: caret, name: '', overLimit: false } : undefined;
}

export function analyseTopics(text: string, limits: TopicLimits) {
  const { tokens, names } = parseTopicTokens(text, limits);
  const cut = tokens.filter(({ name, end }) => name.length === limits.maxNameLen && isNameUnit(text[end]));
  const truncated = new Map<string, string>();
  for (const { name } of cut) {
    const key = normalizeTopicName(name);
    if (!truncated.has(key)) truncated.set(key, name);
  }
  return {
    count: names.length,
    overLimit: names.slice(limits.maxTopics),
    truncated: [...truncated.values()],
  };
}

export function appendTopic(text: string, name: string, limits: TopicLimits): string {
  const trimmed = name.trim();
  const key = normalizeTopicName(trimmed);
  const isThere = parseTopicTokens(text, limits).names.some(one => normalizeTopicName(one) === key);
  if (!trimmed || isThere) return text;
  const before = text.replace(/[ \t]+$/, '');
  const gap = before && !/[\r\n]$/.test(before) ? ' ' : '';
  return `${before}${gap}#${trimmed}`;
}

/** Takes a topic out wherever it stands, and closes the gap that it leaves in its line. */
export function removeTopic(text: string, name: string, limits: TopicLimits): string {
  const key = normalizeTopicName(name);
  const found = parseTopicTokens(text, limits).tokens.filter(token => normalizeTopicName(token.name) === key);
  return found.reduceRight((left, { start, end }) => {
    const before = left.slice(0, start);
    const after = left.slice(end);
    const [head, tail] = [before.replace(/[ \t]+$/, ''), after.replace(/^[ \t]+/, '')];
    const hadSpace = head !== before || tail !== after;
    return head + (hadSpace && head && tail ? ' ' : '') + tail;
  }, text);
}
