const metaKeys = ['og:description', 'description', 'twitter:description', 'og:title', 'twitter:title'];
const mostCandidates = 40;
const mostMetaTags = 200;
const longestMetaTag = 10_000;

/** An attribute, or the end of the tag: a ">" in a text is none. */
const tagPart = /(?<![\w:-])([\w:-]{1,40})\s{0,9}=\s{0,9}(?:"([^"]*)"|'([^']*)')|>/g;

function attributesOf(page: string, start: number): Record<string, string> {
  const attributes: Record<string, string> = {};
  for (const [part, name = '', double, single] of page
    .slice(start, start + longestMetaTag)
    .matchAll(tagPart)) {
    if (part === '>') break;
    attributes[name.toLowerCase()] = (double ?? single ?? '').trim();
  }
  return attributes;
}

function* metaTexts(page: string): Generator<string> {
  let tags = 0;
  for (const { index } of page.matchAll(/<meta\s/gi)) {
    tags += 1;
    if (tags > mostMetaTags) return;
    const { property, name = '', content = '' } = attributesOf(page, index);
    if (metaKeys.includes((property ?? name).toLowerCase())) yield content;
  }
}

function titleOf(page: string): string[] {
  const start = page.search(/<title[\s>]/i);
  const open = start < 0 ? -1 : page.indexOf('>', start);
  if (open < 0) return [];
  const rest = page.slice(open + 1, open + longestMetaTag);
  return [rest.slice(0, Math.max(0, rest.search(/<\/title/i)))];
}

const unquote = (value: string) => {
  try {
    return String(JSON.parse(`"${value}"`));
  } catch {
    return value;
  }
};

/**
 * The texts in which a page may speak of its film: in its head, and in its script's data. Any page has to be read
 * in no time, also one that was made to keep the host busy: no pattern here looks twice at the same characters.
 */
export function collectPageTexts(page: string): string[] {
  const texts = [...metaTexts(page), ...titleOf(page)];
  for (const key of ['desc', 'description', 'title']) {
    const values = page.matchAll(
      new RegExp(`["']${key}["']\\s*:\\s*["']((?:\\\\.|[^"'\\\\]){8,1200})["']`, 'g'),
    );
    for (const [, value = ''] of values) {
      texts.push(unquote(value));
      if (texts.length >= mostCandidates) return texts;
    }
  }
  return texts;
}
